import { Document, HeadingLevel, Packer, Paragraph, Table, TableCell, TableRow, WidthType } from 'docx';
import { BULLET, markedText } from '../../processing/markup-blocks.ts';
import { type Content, withTitle } from './content.ts';

export function toWordDocument(content: Content): Promise<Buffer> {
  const children = withTitle(content).map((block, i) => {
    if (block.kind === 'table') return toWordTable(block.rows);
    if (block.mark === BULLET) return new Paragraph({ text: block.text, bullet: { level: 0 } });
    if (block.kind === 'paragraph')
      return new Paragraph({ text: markedText(block), spacing: { after: 120 } });
    const heading = i === 0 ? HeadingLevel.TITLE : HeadingLevel.HEADING_1;
    return new Paragraph({ text: block.text, heading, spacing: { before: 240, after: 120 } });
  });
  return Packer.toBuffer(new Document({ sections: [{ children }] }));
}

function toWordTable(rows: readonly string[][]): Table {
  const toCell = (text: string) => new TableCell({ children: [new Paragraph(text)] });
  return new Table({
    width: { size: 100, type: WidthType.PERCENTAGE },
    rows: rows.map((cells) => new TableRow({ children: cells.map(toCell) })),
  });
}
