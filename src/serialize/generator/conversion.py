"""The C++ statements that carry one member from a message to a record r, and back."""


def within(member, value):
    bounds = (('>=', member.least), ('<=', member.most))
    return ' && '.join(f'{value} {sign} {bound}' for sign, bound in bounds if bound)


def test_of(member):
    return f'[](auto v) {{ return {within(member, "v")}; }}'


def read(member, m='m.'):
    """`m` leads to the field: through the record's own message, or on into the sub-message of its group."""
    field, target = member.field, f'r.{member.name}'
    value = f'{m}{field.accessor}()'
    there = f'{m}has_{field.accessor}()' if field.presence else f'!{value}.empty()' if member.text else value
    if member.list:
        take = read_list(member, value, target)
        if not member.inner:
            there = f'!{value}.empty()' if member.has('fresh') and not member.has('cleared') else ''
    elif member.record:
        source, into = value, target + '.Fill()' * member.has('optional')
        take = f'{member.view}::Read({source}, {into});' if member.view else f'FromProtoToData({source}, {into});'
    else:
        take = f'{target} = {read_one(member, value)};'
        if member.has('cleared') and not member.has('optional'):
            there = ''                              # an absent field gives the empty value anyway
    if member.has('filled'):
        there = f'!{value}.empty()'
    if member.has('forced'):
        there = ''
    if member.least is not None and not member.list and not member.has('clamped'):
        there = ' && '.join(t for t in (there, within(member, value)) if t)
    if member.has('flagged'):
        there = f'({target}.present = {there})'
    return assemble(member, target, there, take)


def assemble(member, target, there, take):
    fresh = member.has('fresh') and (member.list or member.record)
    if fresh and (member.has('cleared') or not there):
        return f'{target} = {{}};\n  ' + (f'if ({there}) ' if there else '') + take
    if fresh:
        return f'if ({there}) {{\n    {target} = {{}};\n    {take}\n  }}'
    if member.has('cleared') and there:
        return f'if ({there}) {take}\n  else {target} = {{}};'
    return f'if ({there}) {take}' if there else take


def read_one(member, value):
    if member.has('logged') and not member.has('quiet'):
        value = f'{"LoggedHalf" if member.has("half") else "Logged"}("{member.field.accessor}", {value})'
    if member.has('clamped'):
        return f'{within(member, value)} ? {value} : 0'
    return value + '.c_str()' * (member.text and not keeps_zeros(member))   # a text ends at its first zero byte


def read_list(member, value, target):
    if member.inner:
        value += f'.{member.inner.accessor}()'
    target += '.Fill()' * member.has('optional')
    if member.least is not None:
        return f'AppendIf({value}, {target}, {test_of(member)});'
    return f'{"AppendLatest" if member.has("latest") else "Append"}({value}, {target});'


def keeps_zeros(member):
    return member.has('raw') or 'Bytes' in member.type


def write(member, m='m.'):
    """`m` leads to the field, as in reading; a sub-message on the way is made."""
    field, source = member.field, f'r.{member.name}'
    value = source + '.value' * member.has('optional')
    how = 'How::All' if member.has('always') else 'How::Sparse' if member.has('sparse') else ''
    if member.list:
        put = write_list(member, m, value, how or 'how')
    elif member.record:
        verb = f'{member.view}::Write' if member.view else 'FromDataToProto'
        put = f'{verb}({value}, *{m}mutable_{field.accessor}(){", " * bool(how)}{how});'
    elif member.has('clamped'):
        put = f'{m}set_{field.accessor}({within(member, value)} ? {value} : 0);'
    else:
        text = f'UpToZero({value})' if member.text and not keeps_zeros(member) else value
        put = f'{m}set_{field.accessor}({text});'
    tests = [*written_when(member, source, value)]
    when = ' && '.join(f'({t})' if '||' in t and len(tests) > 1 else t for t in tests)
    made = f'{m}mutable_{field.accessor}();\n  ' * member.has('forced')
    return made + (f'if ({when}) {put}' if when else put)


def write_list(member, m, value, how):
    target = f'{m}mutable_{member.field.accessor}()'
    if member.inner:
        target += f'->mutable_{member.inner.accessor}()'
    if member.least is None:
        return f'Put({value}, {target}, {how});'
    return f'PutIf({value}, {target}, {test_of(member)});'


def written_when(member, source, value):
    if member.list and not member.inner:
        return
    if member.has('optional', 'flagged'):
        if not member.has('always'): yield f'{source}.present'
    elif member.list:
        yield f'!{value}.empty()'
    elif member.text and not member.has('always', 'nonempty'):
        yield f'how == How::All || !{value}.empty()'
    elif member.number:
        yield value if member.has('sparse') else f'how != How::Sparse || {value}'
    if member.has('nonempty'):
        if member.record and not member.record.needs:
            member.place.fail(f'{member.record.name} does not say what it needs')
        yield f'Filled({value})' if member.record else f'!{value}.empty()'
    if member.has('checked'):
        yield within(member, value)
