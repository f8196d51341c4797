"""The messages that field lists speak of, read from the descriptor set that protoc writes."""
import functools
import pathlib

MESSAGE, REPEATED = 11, 3                           # of FieldDescriptorProto's Type and Label
TYPES = {1: 'double', 2: 'float', 3: 'int64_t', 4: 'uint64_t', 5: 'int32_t', 8: 'bool', 9: 'Text', 12: 'Bytes',
         13: 'uint32_t'}


class Schema:
    def __init__(self, path):
        self.messages = {}                          # by full name
        for file in map(split, split(pathlib.Path(path).read_bytes())[1]):
            self.package, self.proto3 = text(file, 2), text(file, 12) == 'proto3'
            self.header = text(file, 1).replace('.proto', '.pb.h')
            self.add(file.get(4, []), self.package, '')

    def add(self, messages, scope, outer):
        for parts in map(split, messages):
            full_name = f'{scope}.{text(parts, 1)}'
            message = self.messages[full_name] = Message(parts, self, outer)
            self.add(parts.get(3, []), full_name, message.name + '_')


class Message:
    def __init__(self, parts, schema, outer):
        self.name = outer + text(parts, 1)          # Outer_Inner, as protoc calls the class
        self.parts, self.schema = parts, schema
        self.package, self.header, self.proto3 = schema.package, schema.header, schema.proto3

    @functools.cached_property
    def fields(self):
        return [Field(split(f), self) for f in self.parts.get(2, [])]

    def field(self, name):
        """By name or number."""
        return next((f for f in self.fields if name in (f.accessor, f.number)), None)

    @property
    def cpp(self):
        return self.package.replace('.', '::') + '::' + self.name


class Field:
    def __init__(self, parts, owner):
        kind = one(parts, 5)
        self.accessor, self.number = text(parts, 1).lower(), one(parts, 3)
        self.repeated = one(parts, 4) == REPEATED
        self.type = TYPES.get(kind)
        self.message = owner.schema.messages.get(text(parts, 6).lstrip('.'))
        # Without presence, a field that holds 0 or an empty text can't be told from an absent one.
        self.presence = kind == MESSAGE or not owner.proto3 or bool(one(parts, 17))


def split(data):
    """The fields of an encoded message: number -> values. Descriptors hold no fields of fixed size."""
    fields, at = {}, 0

    def varint():
        nonlocal at
        value = shift = 0
        while True:
            byte = data[at]
            at += 1
            value |= (byte & 127) << shift
            shift += 7
            if byte < 128:
                return value

    while at < len(data):
        tag, value = varint(), varint()
        if tag & 7 == 2:
            value, at = data[at:at + value], at + value
        fields.setdefault(tag >> 3, []).append(value)
    return fields


def one(fields, number):
    return fields.get(number, [0])[0]


def text(fields, number):
    return fields.get(number, [b''])[0].decode()
