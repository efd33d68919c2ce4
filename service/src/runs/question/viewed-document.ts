import type { RunRequest } from '#shared/service-api/runs.ts';

/** How people name the document before them. */
const namesViewed =
  /(?<!\p{L})(이|지금 보(는|고 있는)|보고 있는|열려 있는|열어 둔|현재) ?(문서|파일|자료|글|페이지|계약서|보고서|회의록|매뉴얼|설명서|시트|표|규정|약관|안내문|공지|논문|슬라이드|발표|사진|그림|이미지)|(?<!\p{L})여기(에|에서|서)?(?!\p{L})|\b(this|the (open|current)) (document|file|page|text|contract|agreement|report|minutes|manual|handbook|sheet|spreadsheet|table|policy|notice|paper|presentation|picture|image)\b/iu;

/** A question about "this document" that names none is about the one on view. */
export function withViewedDocument(request: RunRequest, question: string): RunRequest {
  const { files, viewed_document: viewed } = request;
  const isMeant = viewed !== undefined && files.length === 0 && namesViewed.test(question);
  return isMeant ? { ...request, files: [viewed] } : request;
}
