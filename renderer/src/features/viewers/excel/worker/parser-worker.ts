import { type ParseRequest, parseWorkbook } from './parse-workbook.ts';

addEventListener('message', async ({ data }: MessageEvent<ParseRequest>) => {
  postMessage(await parseWorkbook(data));
});
