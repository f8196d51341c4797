"""What a field list says: records with their members, and interfaces with their calls."""
import pathlib
import re

from .member import WORDS, Member, Place, parts

PARTS = pathlib.Path(__file__).resolve().parents[2]     # the folder of the module's parts


class Record:
    """A struct that mirrors a message; or a view, another choice of fields for the same struct."""

    def __init__(self, name, struct, message):
        self.name, self.struct, self.message = name, struct or self, message
        self.members, self.groups = [], {}
        self.needs, self.needs_all = [], True       # what an element must have to stay in a list
        self.after_reading, self.after_writing = [], []
        self.is_object = False                      # it has a Set and a Get for each member

    def add(self, place, line, usually):
        head, names = parts(r'(?:(.*?):(?: +|$))?(.*)', line)
        verb, *rest = (head or 'has').split()
        kind, names = ''.join(rest), [name for token in names.split() for name in run(token)]
        if verb == 'own':
            self.members += [Member(place, n, kind=kind) for n in names]
        elif verb in ('has', 'in') and not self.message:
            place.fail(f'{self.name} stands for no message')
        elif verb == 'has':
            self.members += [Member(place, n, self.message, words=usually) for n in names]
        elif verb == 'in':
            group = self.groups[kind] = Member(place, kind, self.message)
            inner = group.field.message or place.fail(f'{kind} is no message')
            self.members += [Member(place, n, inner, words=usually, group=group) for n in names]
        elif verb in ('needs', 'any'):
            self.needs, self.needs_all = self.pick(place, names), verb == 'needs'
        elif verb in ('after-reading', 'after-writing'):
            getattr(self, verb.replace('-', '_')).extend(names)
        elif verb == 'via':
            for member in self.pick(place, names): member.view = kind
        elif unknown := {verb, *rest} - WORDS:
            place.fail(f'what is "{" ".join(unknown)}"?')
        else:
            for member in self.pick(place, names): member.words |= {verb, *rest}

    def pick(self, place, names):
        """Members by name; "all" are those with a field, "all but" leaves some out."""
        known = {m.name: m for m in [*self.groups.values(), *self.members]}
        every, but = names[:1] == ['all'], names[1:2] == ['but']
        named = [known.get(n) or place.fail(f'{self.name} has no {n}') for n in names[every + but:]]
        if not every:
            return named
        return [m for m in known.values() if m.field and not (but and m in named)]


def run(token):
    """field3..5 is short for field3 field4 field5."""
    prefix, first, last = parts(r'([a-zA-Z]+)(\d+)\.\.(\d+)', token) or ('', 0, 0)
    return [f'{prefix}{n}' for n in range(int(first), int(last) + 1) if prefix] or [token]


class Calls:
    """An interface that reads and sets the members of a record, and the class that answers it."""

    def __init__(self, interface, name, record):
        self.interface, self.name, self.record, self.rows = interface, name, record, []

    def add(self, place, line, _):
        self.rows += [(place, row) for row in ([line] if '(' in line else line.split())]


class FieldList:
    loaded = {}

    def __init__(self, path, schema):
        self.name, self.schema, self.package, self.namespace = path.stem, schema, '', ''
        self.path, self.uses, self.records, self.calls, self.usually = path, [], [], [], []
        target = None
        for place, indented, line in lines(path):
            if indented and target:
                target.add(place, line, self.usually)
            else:
                target = self.start(place, *line.split())
        self.settle()

    def settle(self):
        """Ends the last record. Its members can hold the records above it, as in C++."""
        for member in self.records[-1].members if self.records else []:
            member.settle(self.record_of)

    def start(self, place, verb, *rest):
        if verb == 'messages':
            self.package = rest[0]
        elif verb == 'namespace':
            self.namespace = rest[0]
        elif verb == 'uses':
            self.uses += [self.load(place, name) for name in rest]
        elif verb == 'usually':
            unknown = {*rest} - WORDS
            self.usually = list(rest) if not unknown else place.fail(f'what is {unknown}?')
        elif verb in ('record', 'object', 'view'):
            self.settle()
            self.records.append(self.start_record(place, verb, ' '.join(rest)))
            self.records[-1].is_object = verb == 'object'
            return self.records[-1]
        elif verb == 'calls':
            interface, name, record = rest
            self.calls.append(Calls(interface, name, self.named(record) or place.fail(f'no record {record}')))
            return self.calls[-1]
        else:
            place.fail(f'what is "{verb}"?')

    def start_record(self, place, verb, head):
        name, struct, message = parts(r'(\w+)(?: of (\w+))?(?: : ([\w.]+))?', head) or place.fail(f'what is "{head}"?')
        if message:
            full_name = f'{self.package}.{message}'
            message = self.schema.messages.get(full_name) or place.fail(f'no message {full_name}')
        if verb != 'view' and self.named(name):
            place.fail(f'{name} exists already')
        return Record(name, struct and (self.named(struct) or place.fail(f'no record {struct}')), message)

    def load(self, place, name):
        """A list that this one builds on: of a folder beside this one's, or of any part of the module."""
        folders = (self.path.parent.parent, PARTS)
        found = next((f for folder in folders for f in folder.glob(f'*/{name}.fields')), None)
        if not found:
            place.fail(f'no list {name}')
        if found not in self.loaded:
            self.loaded[found] = FieldList(found, self.schema)
        return self.loaded[found]

    def known(self):
        """Its own records first, then those of the lists that it uses."""
        yield from (r for r in self.records if r.struct is r)
        for used in self.uses: yield from used.known()

    def named(self, name):
        return next((r for r in self.known() if r.name == name), None)

    def record_of(self, message, name=None):
        return next((r for r in self.known() if r.message is message and name in (None, r.name)), None)


def lines(path):
    """(place, whether it belongs to the record above, text); deeper lines continue the one before."""
    row = None
    for number, text in enumerate(pathlib.Path(path).read_text().splitlines(), 1):
        text = re.sub(r'(^|\s+)#.*', '', text).rstrip()
        if row and text.startswith('    '):
            row = (*row[:2], f'{row[2]} {text.strip()}')
        elif text:
            if row: yield row
            row = (Place(path, number), text.startswith(' '), text.strip())
    if row: yield row
