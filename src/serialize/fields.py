#!/usr/bin/env python3
"""Turns a field list into records and their conversions from and to protobuf messages.

usage: fields.py LIST.fields SCHEMAS.desc OUTPUT_FOLDER

Makes host/records/LIST.h (plain structs and interfaces) and, for the module, records/LIST_proto.h and .cpp with
FromProtoToData(message, record) and FromDataToProto(record, message). A `*.fields` file in a part's folder is
picked up by the build.

  messages com.norvane.webapp.proto             the package of the messages
  namespace quro_data                           where the records live, if anywhere
  uses room                                     other lists, whose records this one may hold
  usually optional                              words for every member that follows

  record CountryCodeRecord : CountryCodeProto   a struct that mirrors a message
    id name code                                a member per field, whose type follows from the field
    countryCodeField8=-1 field9..12             by number; a default; a run of numbers
    rooms@36 logo@97:LogoRecord size:int64_t    another field than the name says, another type
    status[0..3]                                a number outside the range is not taken, and not written from a list
    in advwhiteboard: homePageUrl               members that travel in a sub-message
    own Text: localString1 localString2         members without a field; texts are Text, Bytes or Secret
    needs: id name                              elements that lack one of these stay out of lists; any: one is enough
    unwritten: code                             a word, or several, about members above: some, all, all but ...
    after-reading: SortCountries                void SortCountries(const CountryCodeProto&, CountryCodeRecord&) ends
    after-writing: AddOptions                   the reader, void AddOptions(const CountryCodeRecord&, CountryCodeProto&)
                                                the writer; both are written by hand
  object FileInfo : FileProto                   a record that hosts read and fill with a Get and a Set for each member
  view CountryName of CountryCodeRecord : CountryCodeProto
    id name                                     another choice of fields for the same struct, with CountryName::Read
                                                and ::Write; a row `via CountryName: country` uses it,
                                                also for a list
  calls quro_data::INVMeetingItem CNVMeetingItemBase MeetingItemData
    SetTopic GetTopic IsMeetingField29Bit14     an interface, the class that answers it, and the record that it holds;
    GetAgenda* GetNote&                         one returns a copy, one fills a reference
    int32_t IsStartTimeToday() const            written by hand, in a class derived from this one

Without a word, an absent field changes nothing, lists grow, a text is written when not empty, a number and a
sub-message always. A sub-message that holds nothing but a list becomes that list. The words:

  optional   it remembers whether the field was there, and is written exactly then
  plain      neither optional nor cleared nor fresh, in spite of `usually`
  flagged    the record's own member `present` remembers it
  as-int     a bool is kept as an int32_t
  raw        the text keeps what stands behind a zero byte
  latest     of several options with one key, the last one counts
  clamped    a number outside its range counts as 0, in both directions
  checked    a number outside its range is not written either
  forced     a sub-message that is always written, and is present after reading

  unread     not read
  cleared    an absent field empties the member; an optional one becomes absent
  kept       not cleared, in spite of `usually`
  fresh      what came replaces the old value: a record doesn't keep what it held, a list doesn't grow
  filled     an empty text counts as absent, and so does a record that lacks what it needs
  logged     the log shows the value
  half       the log shows its first half
  length     the log shows its length
  quiet      the log shows nothing, in spite of `usually`

  unwritten  not written
  always     written even when empty or absent, and so are the texts in it
  sparse     a zero is not written, nor are those in it
  nonempty   written only when not empty; a record is empty when it lacks what it needs
  lazy       a sub-message of `in` is made only when one of its members is written
"""
import pathlib
import sys

from generator import cpp
from generator.field_list import FieldList
from generator.schema import Schema


def write(path, text):
    """Leaves a file alone when nothing changed, so that its users are not compiled again."""
    path.parent.mkdir(parents=True, exist_ok=True)
    if not path.exists() or path.read_text() != text:
        path.write_text(text)


def dependencies(target, sources):
    """A line as make and ninja read it, also when a path has blanks."""
    target, *sources = (str(path).replace(' ', r'\ ') for path in [target, *sources])
    return f'{target}: {" ".join(sources)}\n'


def main(source, descriptors, output):
    output = pathlib.Path(output)
    fields = FieldList(pathlib.Path(source).resolve(), Schema(descriptors))
    write(output / 'host/records' / f'{fields.name}.h', cpp.plain_header(fields))
    write(output / 'records' / f'{fields.name}_proto.h', cpp.conversion_header(fields))
    code = output / 'records' / f'{fields.name}_proto.cpp'
    write(code, cpp.code(fields))
    write(output / f'{fields.name}.d', dependencies(code, [fields.path, *FieldList.loaded]))


main(*sys.argv[1:])
