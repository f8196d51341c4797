"""A member of a record: its field, its type and the words about it."""
import re
import sys

# The words about members; fields.py tells what each means.
WORDS = {'optional', 'plain', 'flagged', 'as-int', 'raw', 'latest', 'clamped', 'checked', 'forced',
         'unread', 'cleared', 'kept', 'fresh', 'filled', 'logged', 'half', 'length', 'quiet',
         'unwritten', 'always', 'sparse', 'nonempty', 'lazy'}
WHEN_ABSENT = {'optional', 'cleared', 'fresh'}          # words that `plain` takes back
BITS = {'bool': 1, 'int32_t': 32, 'uint32_t': 32, 'int64_t': 64, 'uint64_t': 64, 'float': 65, 'double': 66}
TEXTS = {'Text', 'Bytes', 'Secret'}
CONTAINERS = ('std::map', 'std::set')


def parts(pattern, text):
    match = re.fullmatch(pattern, text)
    return match and match.groups()


class Place:
    """A line of a list, to be named when something is wrong with it."""

    def __init__(self, path, number):
        self.path, self.number = path, number

    def fail(self, complaint):
        sys.exit(f'{self.path}:{self.number}: error: {complaint}')


class Member:
    TOKEN = r'(\w+)(?:@(\w+))?(?::([\w:<>,]+))?(?:=([-\w.]+))?(?:\[(-?\d*)\.\.(-?\d*)\])?'

    def __init__(self, place, token, message=None, kind=None, words=(), group=None):
        self.name, at, given, self.default, self.least, self.most = (
            parts(self.TOKEN, token) or place.fail(f'"{token}" is no member'))
        self.place, self.type, self.words = place, kind or given, set(words)
        self.group = group                          # the sub-message that it travels in
        self.view = None                            # the choice of fields that converts it
        self.field = message and self.find(message, at or self.name)
        if self.field and self.field.repeated:
            self.words -= WHEN_ABSENT               # a list just grows, unless its own row says more

    def has(self, *words):
        return bool(self.words & {*words})

    def find(self, message, name):
        """By the field's name, or by number: field7 and meetingField7 of MeetingProto."""
        if field := message.field(name.lower()):
            return field
        prefix, number = parts(r'(?:(\w*)[Ff]ield)?(\d+)', name) or (None, 0)
        owners = [message.name.lower().removesuffix('proto')]
        if self.group: owners.append(self.group.name.lower().replace('_', ''))
        if prefix and not any(owner.endswith(prefix.lower()) for owner in owners):
            self.place.fail(f'{name} does not belong to {message.name}')
        return message.field(int(number)) or self.place.fail(f'{message.name} has no field {name}')

    def settle(self, record_of):
        """Finds the type, once all words about the member are read."""
        field = self.field
        self.record = None                          # of a sub-message
        self.inner = None                           # the list, of a sub-message that is nothing else
        if field and field.message and not record_of(field.message, self.type):
            only = field.message.fields
            if not field.repeated and len(only) == 1 and only[0].repeated:
                self.inner = field = only[0]
        self.list = bool(field) and field.repeated
        if field:
            self.type = self.settle_one(field, record_of)
        if self.list and not self.type.startswith(CONTAINERS):
            self.type = f'std::vector<{self.type}>'
        self.text, self.number = self.type in TEXTS, self.type in BITS
        if self.has('plain'):
            self.words -= WHEN_ABSENT
        if self.has('kept'):
            self.words.discard('cleared')
        if self.list and not self.inner:
            self.words.discard('optional')          # a repeated field can't be absent
        if self.has('optional'):
            self.type = f'Optional<{self.type}>'

    def settle_one(self, field, record_of):
        if self.type and self.type.startswith(CONTAINERS):
            return self.type
        if field.message:
            record = record_of(field.message, self.type)
            record or self.place.fail(f'no record {self.type + " " if self.type else ""}for {field.message.name}')
            self.record = None if self.list else record
            return record.name
        own = 'int32_t' if field.type == 'bool' and self.has('as-int') else field.type
        kind = self.type or own
        if (own in TEXTS) != (kind in TEXTS) or kind not in TEXTS and kind != 'bool' and BITS[own] > BITS[kind]:
            self.place.fail(f'{self.name} is {kind}, but its field {own}')
        return kind
