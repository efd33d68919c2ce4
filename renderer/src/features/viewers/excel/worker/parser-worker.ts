import { takeCells } from './cell-parts.ts';
import { type ParseRequest, parseWorkbook } from './parse-workbook.ts';

addEventListener('message', async ({ data }: MessageEvent<ParseRequest>) => {
  const answer = await parseWorkbook(data);
  if (answer.success) for (const part of takeCells(answer.data)) postMessage(part);
  postMessage(answer);
});
