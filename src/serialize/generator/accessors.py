"""Turns the calls of a host interface into operations, whose bodies follow from their names."""
from .member import BITS, parts


class Accessors:
    def __init__(self, calls):
        self.calls = calls
        self.operations = [self.derive(*row) for row in calls.rows]

    def derive(self, place, call):
        """(head, body); one that is written by hand has no body, and waits for a class derived from this one."""
        if '(' in call:
            return call, None
        verb, name, mark = parts(r'(Get|Set|Is)(\w+)([*&]?)', call) or place.fail(f'what is "{call}"?')
        members = {m.name[0].upper() + m.name[1:]: m for m in self.calls.record.members}
        word, bit = (name, None) if name in members else parts(r'(.*)Bit(\d+)', name) or (name, None)
        member = members.get(word) or place.fail(f'{call} names no member of {self.calls.record.name}')
        if bit:
            return self.bit(place, verb, member, call, int(bit))

        held, value = member.type, member.name
        passed = held if held in BITS else f'const {held}&'
        if verb == 'Set':
            return f'void {call}({passed} value)', f'{value} = value;'
        if mark == '&':
            return f'void Get{name}({held}& value) const', f'value = {value};'
        return f'{held if mark else passed} {verb}{name}() const', f'return {value};'

    def bit(self, place, verb, member, call, bit):
        held, value = member.type, member.name
        if bit >= BITS.get(held, 0):
            place.fail(f'{value} has no bit {bit}')
        if verb == 'Set':
            mask = f'{held}{{1}} << {bit}'
            return f'void {call}(int32_t on)', f'{value} = on ? {value} | {mask} : {value} & ~({mask});'
        return f'int32_t {call}() const', f'return {value} >> {bit} & 1;'

    def interface(self):
        scope, name = ([''] + self.calls.interface.rsplit('::', 1))[-2:]
        heads = ''.join(f'  virtual {head} = 0;\n' for head, _ in self.operations)
        body = f'class {name} {{\n public:\n  virtual ~{name}() = default;\n{heads}}};\n\n'
        return f'namespace {scope} {{\n\n{body}}}  // namespace {scope}\n\n' if scope else body

    def implementation(self):
        calls = self.calls
        head = f'class {calls.name} : public {calls.interface}, protected {calls.record.name}'
        bodies = ''.join(f'  {head} override {{ {body} }}\n' for head, body in self.operations if body)
        return f'{head} {{\n public:\n{bodies}}};\n\n'
