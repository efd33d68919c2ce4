/*
 * Packs a Word document with the docx library, reads it back and compares the mark and text of
 * each paragraph. It covers plain paragraphs, bullets on two levels, and a numbered list whose
 * second level repeats the number of the first.
 */
import { AlignmentType, Document, LevelFormat, Packer, Paragraph } from 'docx';
import { expect, test } from 'vitest';
import { readOpenXml } from './open-xml.ts';

test('the items of lists in Word documents have their bullets and numbers', async () => {
  const item = (text: string, reference: string, level = 0) =>
    new Paragraph({ text, numbering: { reference, level } });
  // The second level names both numbers, so its second item under "1." is "1.b)".
  const levels = [
    { level: 0, format: LevelFormat.DECIMAL, text: '%1.', alignment: AlignmentType.START },
    { level: 1, format: LevelFormat.LOWER_LETTER, text: '%1.%2)', alignment: AlignmentType.START },
  ];
  const children = [
    new Paragraph('What to pack before we leave.'),
    new Paragraph({ text: 'Passports', bullet: { level: 0 } }),
    new Paragraph({ text: 'Tickets', bullet: { level: 1 } }),
    item('Pack.', 'steps'),
    item('Shoes.', 'steps', 1),
    item('Socks.', 'steps', 1),
    item('Leave.', 'steps'),
    item('Lock up.', 'steps', 1),
  ];
  const document = new Document({
    numbering: { config: [{ reference: 'steps', levels }] },
    sections: [{ children }],
  });
  const { sections } = readOpenXml(new Uint8Array(await Packer.toBuffer(document)));
  // "Leave." raises the first level to 2 and makes the second begin anew, hence "2.a)" and not
  // "2.c)".
  expect(sections.flat().map((block) => block.kind !== 'table' && [block.mark, block.text])).toEqual([
    [undefined, 'What to pack before we leave.'],
    ['•', 'Passports'],
    ['•', 'Tickets'],
    ['1.', 'Pack.'],
    ['1.a)', 'Shoes.'],
    ['1.b)', 'Socks.'],
    ['2.', 'Leave.'],
    ['2.a)', 'Lock up.'],
  ]);
});
