const TOKEN = /"(?:[^"\\]|\\.)*("?)|[[\]{},:]|[^\s"[\]{},:]+/gs;

/**
 * Parses JSON that may be cut off at the end. A text that is cut off is kept up to there, an incomplete number is left
 * out. Returns undefined if it isn't JSON.
 */
export function parseBeginning(text: string): unknown {
  const open: string[] = [];
  let isKeyNext = false;
  /** The index after the last complete value. */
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
