/**
 * How people ask for two things at once, the surest way first. A verb that ends in "-고" joins two questions only when
 * one has been asked before it.
 */
const joints = [
  /,? and (?=what|how|when|who|where|which|why|is|are|do|does|can|the |a )/i,
  /,? and /i,
  /(?<=(?:얼마|언제|누[가구]|어디|무엇|뭐|며칠|몇)\S*(?: \S+)?고),? /,
  /(?<=\S)(?:이랑|랑|하고(?! (?:나|싶|있))|와|과) /,
  /, /,
];

/** The two questions in one; undefined for a single one. */
export function splitQuestion(question: string): [string, string] | undefined {
  for (const joint of joints) {
    const found = joint.exec(question);
    if (!found) continue;
    const halves = [question.slice(0, found.index), question.slice(found.index + found[0].length)] as const;
    if (halves.every((half) => /\p{L}{2}/u.test(half))) return [halves[0].trim(), halves[1].trim()];
  }
  return undefined;
}
