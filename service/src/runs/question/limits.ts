/** What is asked for at times, and only a language model could do. */
export type Limit = 'translate' | 'reword' | 'review' | 'draw' | 'chat';

const order = '(?:(?:can|could|would|will) you |please )*';
const request = '\\S*(?: ?(?:줘|주세요|주십시오|줄래요?|주실래요?))[.!?~\\s]*$';

/** Only orders count: "Who translated the manual?" may stand in a document. */
const limits: readonly (readonly [Limit, RegExp])[] = [
  ['translate', new RegExp(`^${order}translate\\b|(?:번역|통역)${request}`, 'i')],
  [
    'reword',
    new RegExp(
      `^${order}(?:rewrite|reword|rephrase|paraphrase|proofread|polish)\\b|(?:교정|다듬어|고쳐 ?써|다시 ?써)${request}`,
      'i',
    ),
  ],
  [
    'review',
    new RegExp(
      `^${order}(?:review|assess|evaluate|critique|find (?:gaps|mistakes|errors|contradictions|risks))\\b|(?:검토|평가)${request}|(?:모순|오류|실수|위험)\\S*(?: \\S+)? 찾아${request}`,
      'i',
    ),
  ],
  [
    'draw',
    new RegExp(
      `^${order}(?:draw|paint|generate|create|make)(?: me)?(?: an?| the| some)?(?: [a-z-]+)? (?:pictures?|images?|photos?|logos?|drawings?|illustrations?)\\b|(?:그림|이미지|사진|로고)\\S* ?(?:그려|만들어|생성)${request}`,
      'i',
    ),
  ],
  [
    'chat',
    /^(?:(?:hi|hello|hey|thanks|thank you|good (?:morning|afternoon|evening))(?: there)?|(?:what|how) can you (?:do|help)(?: for me| me)?|안녕(?:하세요)?|고마워요?|감사합니다|(?:뭘|뭐|무엇을|무슨 일을) ?할 수 있(?:어요?|나요|니|습니까))[.!?~\s]*$/i,
  ],
];

/** Tells what a wish needs that nobody here can do. */
export function findLimit(question: string): Limit | undefined {
  const text = question.trim();
  return limits.find(([, asked]) => asked.test(text))?.[0];
}
