/** Asks to hear something then, not to look it up now. */
const reminding =
  /^(?:please )?remind me\b|(?:다고|라고|으라고|는 ?거|는 ?걸|할 ?것|하기) ?(?:좀 )?(?:다시 )?(?:알려|알림|상기|말해|리마인드|깨워)/i;

/** What a wish asks to be reminded of: "water the plants". Undefined for one that wants something looked up. */
export function reminderOf(prompt: string): string | undefined {
  if (!reminding.test(prompt)) return undefined;
  const said = prompt
    .replace(/^(?:please )?remind me(?: to| that| about| of)? /i, '')
    .replace(/ ?(?:좀 )?(?:다시 )?(?:알려|알림|상기|말해|리마인드|깨워)\S*(?: ?(?:줘|주\S+|줄래\S*))?$/, '')
    .replace(/다고$/, '다')
    .replace(/(?:으?라고|는 ?거|는 ?걸)$/, '기');
  return said.replace(/[\s.]+$/, '') || undefined;
}
