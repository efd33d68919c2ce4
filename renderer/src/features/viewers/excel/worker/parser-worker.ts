import { takeCells } from './cell-parts.ts';
import { type ParseRequest, parseWorkbook } from './parse-workbook.ts';

addEventListener('message', ({ data }: MessageEvent<ParseRequest>) => {
  const answer = parseWorkbook(data);
  if (answer.success) for (const part of takeCells(answer.data)) postMessage(part);
  postMessage(answer);
});
