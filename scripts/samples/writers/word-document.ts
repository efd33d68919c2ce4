import { Document, HeadingLevel, Packer, Paragraph, Table, TableCell, TableRow, WidthType } from 'docx';
import { type Block, blocksOf } from '../blocks.ts';

const headings = [HeadingLevel.TITLE, HeadingLevel.HEADING_1, HeadingLevel.HEADING_2];

export function writeWordDocument(markdown: string): Promise<Buffer> {
  return Packer.toBuffer(new Document({ sections: [{ children: blocksOf(markdown).map(toElement) }] }));
}

function toElement(block: Block): Paragraph | Table {
  if (block.kind === 'heading') {
    return new Paragraph({ text: block.text, heading: headings[block.level - 1], spacing: { before: 240 } });
  }
  if (block.kind !== 'table') return new Paragraph({ text: block.text, spacing: { after: 120 } });
  return new Table({
    width: { size: 100, type: WidthType.PERCENTAGE },
    rows: block.rows.map(
      (cells) =>
        new TableRow({ children: cells.map((text) => new TableCell({ children: [new Paragraph(text)] })) }),
    ),
  });
}
