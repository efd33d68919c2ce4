import PptxGenJS from 'pptxgenjs';
import { blocksOf } from '../blocks.ts';

const WIDTH = { x: 0.6, w: 8.8 };

/** A slide for every heading, with its text and its table. */
export async function writePresentation(markdown: string): Promise<Buffer> {
  const presentation = new PptxGenJS();
  for (const section of markdown.split(/^(?=# )/m)) {
    const slide = presentation.addSlide();
    const lines: string[] = [];
    for (const block of blocksOf(section)) {
      if (block.kind === 'heading') {
        slide.addText(block.text, { ...WIDTH, y: 0.4, h: 0.8, fontSize: 28, bold: true });
      } else if (block.kind === 'table') {
        const rows = block.rows.map((cells) => cells.map((text) => ({ text })));
        slide.addTable(rows, { ...WIDTH, y: 1.5, fontSize: 16, border: { pt: 0.5, color: '999999' } });
      } else lines.push(block.text);
    }
    if (lines.length > 0) {
      slide.addText(lines.join('\n'), { ...WIDTH, y: 1.4, h: 3.5, fontSize: 18, valign: 'top' });
    }
  }
  return (await presentation.write({ outputType: 'nodebuffer' })) as Buffer;
}
