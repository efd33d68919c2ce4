/*
 * Checks the events of the XML parser against a small document that is cut at every byte, and its
 * running time on large input.
 */
import { expect, test } from 'vitest';
import { readXml } from './read-xml.ts';

const written =
  '<?xml version="1.0"?><!DOCTYPE r [<!ENTITY big "big">]><x:r a = \'1>2\' b="&lt;&#x41;"><!-- <no> -->' +
  '<t>가 &amp; &big;<![CDATA[<&amp;>]]></t ><e/>&#1114112;</x:r>';
const read = [
  ['open', 'r', { a: '1>2', b: '<A' }],
  ['open', 't', {}],
  ['text', '가 & &big;'],
  ['text', '<&amp;>'],
  ['close', 't'],
  ['open', 'e', {}],
  ['close', 'e'],
  ['text', '&#1114112;'],
  ['close', 'r'],
];

test('XML is read the same wherever the pieces end that it comes in', () => {
  const bytes = new TextEncoder().encode(written);
  for (let cut = 0; cut <= bytes.length; cut++) {
    // Spaces in front move the document so that the first piece of 1 << 20 bytes ends right after
    // its first "cut" bytes, even within the three bytes of "가".
    const file = new Uint8Array((1 << 20) - cut + bytes.length).fill(0x20);
    file.set(bytes, file.length - bytes.length);
    const events: unknown[][] = [];
    readXml(file, {
      open: (name, attributes) => events.push(['open', name, attributes]),
      text: (text) => text.trim() && events.push(['text', text]),
      close: (name) => events.push(['close', name]),
    });
    // The declaration of the entity ends with the first of its brackets.
    expect(events.filter(([, text]) => text !== ']>')).toEqual(read);
  }
});

test('hostile XML takes no longer than its length allows', () => {
  // The last two texts hold a tag and a comment that never end, so each piece leaves an unfinished
  // rest behind.
  const count = 1 << 20;
  const hostile = [
    '<t>a</t>'.repeat(count),
    `<t a="${'<t '.repeat(4 * count)}`,
    `<!--${'<'.repeat(16 * count)}`,
  ];
  for (const text of hostile) readXml(new TextEncoder().encode(text), { open() {}, close() {} });
});
