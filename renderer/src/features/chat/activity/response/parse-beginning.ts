const TOKEN = /"(?:[^"\\]|\\.)*("?)|[[\]{},:]|[^\s"[\]{},:]+/gs;

/**
 * Reads JSON of which only the beginning has come: lists, objects and texts as far as they go, but no half numbers.
 * Gives nothing where it is no JSON.
 */
export function parseBeginning(text: string): unknown {
  const open: string[] = [];
  let isKeyNext = false;
  /** Behind the last value that is there as a whole. */
  let end = 0;
  let cut: string | undefined;
  for (const { 0: token, 1: quote, index } of text.matchAll(TOKEN)) {
    const after = index + token.length;
    if (token === '[' || token === '{') {
      open.unshift(token === '[' ? ']' : '}');
      isKeyNext = token === '{';
      end = after;
    } else if (token === ']' || token === '}') {
      open.shift();
      end = after;
    } else if (token === ',') {
      isKeyNext = open[0] === '}';
    } else if (token === ':') {
      isKeyNext = false;
    } else if (token.startsWith('"') && quote === '') {
      if (!isKeyNext) cut = `${text.slice(0, index)}${token.replace(/\\u[\da-f]{0,3}$/i, '')}"`;
      break;
    } else if (!isKeyNext && (after < text.length || quote)) {
      end = after;
    }
  }
  try {
    return JSON.parse((cut ?? text.slice(0, end)) + open.join(''));
  } catch {
    return undefined;
  }
}
