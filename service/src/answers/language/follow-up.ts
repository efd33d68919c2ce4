/** How a question leans on the one before it: by pointing at it, by going on, or by naming nothing but a subject. */
const leaning = [
  /^(그럼|그러면|그래서|그리고|그런데|근데)(?= |$)|^(그거|그건|그게|거기|그날|그때|그 |이거|이건|여기)/,
  /^\S+( \S+)?[은는]요?\?*$/,
  /\b(it|its|they|their|them|there|that|those|these|he|she|his|her|him|one)\b/i,
  /^(and|or|so|but|then|what about|how about)\b/i,
];

export function isFollowUp(question: string): boolean {
  return leaning.some((pattern) => pattern.test(question.trim()));
}
