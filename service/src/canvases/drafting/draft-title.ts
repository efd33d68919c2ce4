/** The rest of a request, which says how the text should be and is left out of the title. */
const details = [
  /\s*[,;(].*$/,
  /\s(based on|using|saying|telling|with|without|mentioning|including|so that|in (a|an|no) \w+|of (about |at most )?\d+|and (mention|include|say|add|keep|make|use|tell|ask))\b.*$/i,
];
/** In Korean, the request begins with the sources of the text, which are left out as well. */
const sourcesBefore =
  /^.*(바탕으로|참고(해서?|하여)|기준으로|토대로|맞(춰|게|추어)|넣어서?|포함(해서?|하여)|위해서?|보고서? ) ?/;

/** Words about length or tone, which are left out, and words with which a shortened title must not end. */
const lengthOrTone = /^((short|brief|long|detailed|(\w+|\d+)[- ]pages?|formal|friendly) )+/i;
const danglingWords = /( (a|an|the|of|about|to|for|and|or|in|on|with|from|by|our|my))+$/i;

const MOST_LETTERS = 50;

/** Derives the title of a text from the request for it. */
export function draftTitle(order: string): string {
  const [first = ''] = order.trim().split(/\n|(?<=[.!?])\s/);
  const said = details
    .reduce((text, pattern) => text.replace(pattern, ''), first.replace(sourcesBefore, ''))
    .replace(/^(an?|the) (new )?/i, '')
    .replace(lengthOrTone, '')
    .replace(/[을를의]?[.!?]*$/, '');
  const title = cutAtWord(said || first);
  return title.charAt(0).toUpperCase() + title.slice(1);
}

function cutAtWord(text: string): string {
  if (text.length <= MOST_LETTERS) return text;
  const beginning = text.slice(0, MOST_LETTERS + 1);
  return beginning
    .slice(0, Math.max(beginning.lastIndexOf(' '), 0) || MOST_LETTERS)
    .replace(danglingWords, '');
}
