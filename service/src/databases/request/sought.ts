/** The detail that a question asks for, such as the place of a part. */
export type Sought = 'place' | 'source' | 'time' | 'price';

/** In order of precedence. */
const forms: readonly (readonly [Sought, RegExp])[] = [
  [
    'source',
    /어디(?:에서|서|에)? ?(?:사|샀|산|구매|구입|주문|납품|들여|조달)\S*|\bwhere (?:do|did|can|could|should) (?:we|i|you) (?:buy|order|get)\b|\bwhere (?=.*\bcomes? from\b)|누가 ?(?:납품|공급)\S*|\bwho (?:supplies|delivers|makes)\b/i,
  ],
  ['place', /어[디딨딧]\S*|\bwhere\b/i],
  ['time', /언제\S*|\bwhen\b/i],
  ['price', /얼마(?:예요|에요|야|죠|지|임|인가요?|니)?(?=[\s?]*$)|\bhow much (?:is|are|does|do)\b/i],
];

/** Returns the requested detail, and the question without the words for it. */
export function readSought(question: string): { sought?: Sought; rest: string } {
  for (const [sought, form] of forms) {
    if (form.test(question)) return { sought, rest: question.replace(form, ' ') };
  }
  return { rest: question };
}
