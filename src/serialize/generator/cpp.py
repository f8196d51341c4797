"""Writes the three files of a list: the plain header for host and module, the conversions, their code."""
import re

from . import conversion
from .accessors import Accessors

FULL_NAMES = {'Text': 'Welm::CStringT', 'Bytes': 'std::string', 'Secret': 'Welm::CSensitiveStringT'}


def full(code):
    return re.sub(r'\b(Text|Bytes|Secret)\b', lambda short: FULL_NAMES[short[0]], code)


def in_namespace(name, code):
    return f'namespace {name} {{\n\n{code}}}  // namespace {name}\n' if name and code else code


def headline(fields):
    return f'// Made from {fields.name}.fields; change that list instead.\n'


def plain_header(fields):
    includes = ''.join(f'#include "records/{used.name}.h"\n' for used in fields.uses)
    structs = ''.join(struct(r) for r in fields.records if r.struct is r)
    interfaces = ''.join(Accessors(calls).interface() for calls in fields.calls)
    return (headline(fields) + '#pragma once\n\n#include "optional_field.h"\n' + includes + '\n' +
            in_namespace(fields.namespace, full(structs)) + full(interfaces))


def struct(record):
    def default(member):
        if member.default: return f' = {member.default}'
        return ' = 0' if member.number and not member.has('optional') else ''
    members = ''.join(f'  {m.type} {m.name}{default(m)};\n' for m in record.members)
    calls = ''.join(map(pair, record.members)) if record.is_object else ''
    return f'struct {record.name} {{\n{members}{calls and chr(10)}{calls}}};\n\n'


def pair(member):
    """The two operations by which hosts reach a member of an object."""
    name, passed = member.name[0].upper() + member.name[1:], member.type if member.number else f'const {member.type}&'
    return (f'  void Set{name}({passed} value) {{ {member.name} = value; }}\n'
            f'  {passed} Get{name}() const {{ return {member.name}; }}\n')


def conversion_header(fields):
    mirrors = [r for r in fields.records if r.message]
    includes = ''.join(f'#include "records/{used.name}_proto.h"\n' for used in fields.uses)
    messages = ''.join(f'class {name};\n' for name in sorted({r.message.name for r in mirrors}))
    classes = ''.join(Accessors(calls).implementation() for calls in fields.calls)
    return (headline(fields) + f'#pragma once\n\n#include "records/{fields.name}.h"\n#include "serialize/how.h"\n' +
            includes + '\n' + in_namespace(fields.package.replace('.', '::'), messages) + '\n' +
            in_namespace(fields.namespace, ''.join(declarations(r) for r in mirrors) + full(classes)))


def declarations(record):
    read, write = heads(record)
    write = write.replace('How how', 'How how = How::Filled')
    first, second = arguments(record)
    hooks = [f'void {hook}({first});\n' for hook in record.after_reading]
    hooks += [f'void {hook}({second});\n' for hook in record.after_writing]
    pair = f'{read};\n{write};\n'
    if record.struct is not record:
        pair = f'struct {record.name} {{\n  static {read};\n  static {write};\n}};\n'
    return pair + ''.join(hooks) + filled(record) + '\n'


def arguments(record):
    message, data = record.message.cpp, record.struct.name
    return f'const {message}& m, {data}& r', f'const {data}& r, {message}& m'


def heads(record, scope=''):
    """Of the reader and the writer."""
    names = ('FromProtoToData', 'FromDataToProto') if record.struct is record else ('Read', 'Write')
    first, second = arguments(record)
    return f'void {scope}{names[0]}({first})', f'void {scope}{names[1]}({second}, How how)'


def filled(record):
    """Whether an element has what it needs to stay in a list."""
    def test(m):
        if m.has('optional'): return f'r.{m.name}.present'
        return f'r.{m.name} {sign} 0' if m.number else f'!r.{m.name}.empty()'

    link, sign = (' && ', '>') if record.needs_all else (' || ', '!=')
    tests = link.join(map(test, record.needs))
    return f'inline bool Filled(const {record.name}& r) {{ return {tests}; }}\n' * bool(tests)


def code(fields):
    mirrors = [r for r in fields.records if r.message]
    headers = sorted({r.message.header for r in mirrors})
    if any(m.has('logged') for r in mirrors for m in r.members):
        headers.append('serialize/logged.h')
    return (headline(fields) + f'#include "records/{fields.name}_proto.h"\n\n#include "serialize/record.h"\n' +
            ''.join(f'#include "{header}"\n' for header in headers) + '\n' +
            in_namespace(fields.namespace, ''.join(definitions(r) for r in mirrors)))


def definitions(record):
    read, write = heads(record, f'{record.name}::' * (record.struct is not record))
    reading = [conversion.read(m) for m in record.members if m.field and not m.group and not m.has('unread')]
    writing = [conversion.write(m) for m in record.members if m.field and not m.group and not m.has('unwritten')]
    for group in record.groups.values():
        inside = [m for m in record.members if m.group is group]
        reading += read_group(group, [m for m in inside if not m.has('unread')])
        if not group.has('unwritten'):
            writing += write_group(group, [m for m in inside if not m.has('unwritten')])
    reading += [f'{hook}(m, r);' for hook in record.after_reading]
    writing += [f'{hook}(r, m);' for hook in record.after_writing]
    return function(read, reading) + function(write, writing)


def read_group(group, members):
    """Members that an absent sub-message empties are read in any case, the others only when it came."""
    source = f'm.{group.field.accessor}().'
    cleared = [] if group.has('kept') else [m for m in members if m.has('cleared')]
    others = ['  ' + conversion.read(m, source) for m in members if m not in cleared]
    cleared = [conversion.read(m, source) for m in cleared]
    return cleared + [f'if (m.has_{group.field.accessor}()) {{', *others, '}'] * bool(others)


def write_group(group, members):
    target = f'm.mutable_{group.field.accessor}()'
    made = [] if group.has('lazy') else [f'{target};']
    return made + [conversion.write(m, f'{target}->') for m in members]


def function(head, statements):
    if not statements:
        return function(head, ['// nothing to carry'])
    body = '\n  '.join(statements)
    for argument in ('m', 'r', 'how'):
        if not re.search(rf'\b{argument}\b', body):
            head = re.sub(rf' {argument}(?=[,)]|$)', '', head)
    return f'{head} {{\n  {body}\n}}\n\n'
