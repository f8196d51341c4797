"""The C++ statements that carry one member from a message to a record r, and back."""


def within(member, value):
    """Nothing for a member without a range."""
    bounds = (('>=', member.least), ('<=', member.most))
    return ' && '.join(f'{value} {sign} {bound}' for sign, bound in bounds if bound)


def test_of(member):
    return f'[](auto v) {{ return {within(member, "v")}; }}'


def read(member, m='m.'):
    """`m` leads to the field: through the record's own message, or on into the sub-message of its group."""
    value, target = f'{m}{member.field.accessor}()', f'r.{member.name}'
    take = (take_list if member.list else take_record if member.record else take_value)(member, value, target)
    came = came_test(member, m, value)
    if member.has('flagged'):
        came = f'({target}.present = {came})'
    fresh = member.has('fresh') and (member.record or member.list)
    if fresh and member.has('cleared'):
        return f'{target} = {{}};\n  {when(came, take)}'
    if fresh:
        take = f'{target} = {{}}, {take}'
    if member.has('cleared') and came:
        return f'if ({came}) {{ {take} }} else {target} = {{}};'
    return when(came, take)


def came_test(member, m, value):
    """What tells that the field was there; nothing when that makes no difference."""
    plain = not member.has('optional', 'flagged')
    if member.has('forced'):
        return ''
    if member.list and not member.inner:
        return f'!{value}.empty()' if member.has('fresh') != member.has('cleared') else ''
    if member.has('filled') and not member.record:
        return f'!{value}.empty()'
    if member.has('cleared') and plain and not (member.record or member.list or member.least):
        return ''                                   # an absent field gives the empty value anyway
    if member.field.presence:
        return f'{m}has_{member.field.accessor}()'
    return f'!{value}.empty()' if member.text else value


def when(test, statement):
    if test and '\n' in statement:
        statement = f'{{ {statement} }}'
    return f'if ({test}) {statement}' if test else statement


def take_value(member, value, target):
    taken = value
    if member.has('logged') and not member.has('quiet'):
        part = 'Length' if member.has('length') else 'Half' if member.has('half') else ''
        taken = f'Logged{part}("{member.field.accessor}", {value})'
    if member.text and not keeps_zeros(member):
        taken += '.c_str()'                         # a text ends at its first zero byte
    if member.has('clamped'):
        return f'{target} = {within(member, value)} ? {taken} : 0;'
    return when(within(member, value), f'{target} = {taken};')


def take_record(member, value, target):
    filled = target + '.Fill()' * member.has('optional')
    take = f'{member.view}::Read({value}, {filled});' if member.view else f'FromProtoToData({value}, {filled});'
    return f'{take}\n  if (!Filled({target}.value)) {target} = {{}};' if member.has('filled') else take


def take_list(member, value, target):
    if member.inner:
        value += f'.{member.inner.accessor}()'
    target += '.Fill()' * member.has('optional')
    if member.view:
        return f'AppendVia<{member.view}>({value}, {target});'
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
        put = f'{m}set_{field.accessor}({text_of(member, value)});'
    tests = [*written_when(member, source, value)]
    wanted = ' && '.join(f'({t})' if '||' in t and len(tests) > 1 else t for t in tests)
    made = f'{m}mutable_{field.accessor}();\n  ' * member.has('forced')
    return made + when(wanted, put)


def text_of(member, value):
    if 'Secret' in member.type:
        value += '.Reveal()'
    elif member.text and not keeps_zeros(member):
        return f'UpToZero({value})'
    return f'Utf8({value})' if member.field.type == 'Text' else value


def write_list(member, m, value, how):
    target = f'{m}mutable_{member.field.accessor}()'
    if member.inner:
        target += f'->mutable_{member.inner.accessor}()'
    if member.view:
        return f'PutVia<{member.view}>({value}, {target}, {how});'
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
