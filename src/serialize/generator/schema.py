"""The messages that the field lists speak of, read from the descriptor set that protoc writes."""
import pathlib

#        numbers of FieldDescriptorProto.Type, and the C++ type of a member that holds such a field
MESSAGE = 11
TYPES = {1: 'double', 2: 'float', 3: 'int64_t', 4: 'uint64_t', 5: 'int32_t', 8: 'bool', 9: 'Text', 12: 'Bytes',
         13: 'uint32_t'}
REPEATED = 3


class Field:
    def __init__(self, parts, proto3):
        self.name = text(parts, 1)
        self.number = one(parts, 3)
        self.repeated = one(parts, 4) == REPEATED
        kind = one(parts, 5)
        self.type = TYPES.get(kind)                                     # None for a message
        self.message = text(parts, 6).lstrip('.')                       # its full name, then the message itself
        # Without presence, a field that holds 0 or an empty text can't be told from an absent one.
        self.presence = kind == MESSAGE or not proto3 or bool(one(parts, 17))
        self.accessor = self.name.lower()


class Message:
    def __init__(self, parts, proto3, package, outer, header):
        self.name = outer + text(parts, 1)                              # Outer_Inner, as protoc calls the class
        self.package, self.header = package, header
        self.fields = [Field(split(f), proto3) for f in parts.get(2, [])]
        self.by_name = {f.accessor: f for f in self.fields}
        self.by_number = {f.number: f for f in self.fields}

    @property
    def cpp(self):
        return self.package.replace('.', '::') + '::' + self.name


class Schema:
    def __init__(self, path):
        self.messages = {}                                              # by full name
        for file in split(pathlib.Path(path).read_bytes())[1]:
            parts = split(file)
            header = text(parts, 1).replace('.proto', '.pb.h')
            self.add(parts.get(4, []), text(parts, 12) == 'proto3', text(parts, 2), text(parts, 2), '', header)
        for field in [f for m in self.messages.values() for f in m.fields]:
            field.message = self.messages.get(field.message)

    def add(self, messages, proto3, package, scope, outer, header):
        for message in map(split, messages):
            full_name = f'{scope}.{text(message, 1)}'
            found = self.messages[full_name] = Message(message, proto3, package, outer, header)
            self.add(message.get(3, []), proto3, package, full_name, found.name + '_', header)


def split(data):
    """The fields of a serialised message: number -> values."""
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
        tag = varint()
        value = size = varint()                                         # descriptors hold no fixed-size fields
        if tag & 7 == 2:
            value = data[at:at + size]
            at += size
        fields.setdefault(tag >> 3, []).append(value)
    return fields


def one(fields, number):
    return fields.get(number, [0])[0]


def text(fields, number):
    return fields.get(number, [b''])[0].decode()
