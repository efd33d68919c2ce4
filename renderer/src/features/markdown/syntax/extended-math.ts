/*
 * Teaches the micromark tokenizer more ways to write formulas and marks some of them for display.
 * Each construct is a chain of states that consume one character and answer the next state. They
 * end in ok, or in nok, after which the characters are read again as something else. All emit
 * their tokens through MathWriter under the names of the standard math syntax, so the tree gets
 * ordinary inlineMath nodes. As these no longer tell which signs were used, markDisplayMath later
 * looks them up in the source.
 */
import type { InlineMath } from 'mdast-util-math';
import type {} from 'micromark-extension-math';
import type {
  Code,
  Construct,
  Effects,
  Extension,
  Previous,
  State,
  Token,
  TokenizeContext,
} from 'micromark-util-types';
import type { Processor } from 'unified';
import { visit } from 'unist-util-visit';
import type { VFile } from 'vfile';

const DOLLAR = 36;
const BACKSLASH = 92;
const SECTION_SIGN = 167;
/** What ends each kind of bracket: `\(` and `\[`. */
const closingBrackets = new Map<Code, Code>([
  [40, 41],
  [91, 93],
]);

/** Nothing begins within a run of the same sign, unless the sign before was escaped. */
const previous: (sign: number) => Previous = (sign) =>
  function (code) {
    // In "$$x" the second sign can't begin a formula, but in "\$$x$" it can, since the sign before
    // it belongs to an escape.
    return code !== sign || this.events.at(-1)?.[1].type === 'characterEscape';
  };

const constructs: Record<number, Construct> = {
  // After the standard syntax, which takes the double ones.
  [DOLLAR]: { name: 'extendedMath', tokenize: tokenizeDollars, previous: previous(DOLLAR), add: 'after' },
  // Before escapes, which would take the bracket.
  [BACKSLASH]: { name: 'extendedMath', tokenize: tokenizeBrackets },
  [SECTION_SIGN]: { name: 'extendedMath', tokenize: tokenizeSectionSigns, previous: previous(SECTION_SIGN) },
};

/** Formulas as models write them: `$x$`, `\(x\)`, `\[x\]`, `§x§` and `§§x§§`, beside the standard `$$x$$`. */
export function tokenizeExtendedMath(this: Processor): void {
  const data = this.data() as { micromarkExtensions?: Extension[] };
  data.micromarkExtensions ??= [];
  data.micromarkExtensions.push({ text: constructs });
}

/** Brackets and double section signs set a formula apart, also within a paragraph. */
export function markDisplayMath() {
  return (tree: Parameters<typeof visit>[0], file: VFile) => {
    // Offsets of the nodes refer to this very text, so it must be the one that was parsed.
    const source = String(file);
    visit(tree, 'inlineMath', (node) => {
      const { position, data } = node as InlineMath;
      if (!data || !/^(?:\\\[|§§)/.test(source.slice(position?.start.offset, position?.end.offset))) return;
      // rehype-katex sets a formula apart when it finds the class "math-display". The standard
      // "$$x$$" within a line does not get it here.
      data.hProperties = { className: ['language-math', 'math-display'] };
    });
  };
}

function tokenizeDollars(this: TokenizeContext, effects: Effects, ok: State, nok: State): State {
  const writer = new MathWriter(effects);
  let last: Code = null;
  return (code) => {
    writer.open();
    effects.consume(code);
    return (first) => {
      // The end of the text counts as white space too, so a lone sign at the end is refused.
      if (first === DOLLAR || isWhiteSpace(first)) return nok(first);
      writer.beginContent();
      return content(first);
    };
  };

  // The first unescaped sign decides, and no later one is tried. In "$5 and $10" it follows a
  // space, so the whole attempt fails and the "$" stays text.
  function content(code: Code): State | undefined {
    if (code === null) return nok(code);
    if (code === DOLLAR) {
      if (isWhiteSpace(last)) return nok(code);
      writer.beginClosing();
      effects.consume(code);
      return (next) => {
        if (next === DOLLAR || isDigit(next)) return nok(next);
        writer.close();
        return ok(next);
      };
    }
    last = code;
    writer.write(code);
    return code === BACKSLASH ? escaped : content;
  }

  // Takes whatever follows a backslash as content, so "\$" does not close the formula. The
  // backslash stays in it for KaTeX.
  function escaped(code: Code): State | undefined {
    if (code === null) return nok(code);
    last = code;
    writer.write(code);
    return content;
  }
}

/** Texts in which a bracket was sought up to their end and in vain: a text full of open ones is read through once. */
const missingBrackets = new WeakMap<TokenizeContext, Set<Code>>();

function tokenizeBrackets(this: TokenizeContext, effects: Effects, ok: State, nok: State): State {
  const writer = new MathWriter(effects);
  const missing = missingBrackets.get(this) ?? new Set();
  missingBrackets.set(this, missing);
  let closing: Code | undefined;
  let isEmpty = true;
  return (code) => {
    writer.open();
    effects.consume(code);
    return (bracket) => {
      closing = closingBrackets.get(bracket);
      // If an earlier attempt reached the end without this bracket, a later one can't find it
      // either. Failing at once keeps the work linear for a text like "\(a \(a \(a".
      if (closing === undefined || missing.has(closing)) return nok(bracket);
      effects.consume(bracket);
      return (first) => {
        writer.beginContent();
        return content(first);
      };
    };
  };

  function giveUp(code: null): State | undefined {
    missing.add(closing ?? null);
    return nok(code);
  }

  // A backslash may begin the closing bracket, so a closing token is opened before the next
  // character is known. In "a\\b" the second backslash is content, and as the pair is consumed
  // together it can't begin a closing itself.
  function content(code: Code): State | undefined {
    if (code === null) return giveUp(code);
    if (code !== BACKSLASH) {
      isEmpty = false;
      writer.write(code);
      return content;
    }
    writer.beginClosing();
    effects.consume(code);
    return (next) => {
      if (next === null) return giveUp(next);
      // "\(\)" does not end here, since it is empty. Its bracket becomes content and the search
      // goes on.
      if (next === closing && !isEmpty) {
        effects.consume(next);
        return (after) => {
          writer.close();
          return ok(after);
        };
      }
      isEmpty = false;
      writer.resumeContent();
      writer.write(next);
      return content;
    };
  }
}

/** Laws are cited as "§ 1 and § 2": as with dollars, no formula begins or ends with a space. */
function tokenizeSectionSigns(this: TokenizeContext, effects: Effects, ok: State, nok: State): State {
  const writer = new MathWriter(effects);
  let openingLength = 0;
  let closingLength = 0;
  let last: Code = null;
  return (code) => {
    writer.open();
    return opening(code);
  };

  // Any number of signs may open, and the count is what the closing run has to match.
  function opening(code: Code): State | undefined {
    if (code === SECTION_SIGN) {
      effects.consume(code);
      openingLength++;
      return opening;
    }
    if (isWhiteSpace(code)) return nok(code);
    writer.beginContent();
    return content(code);
  }

  function content(code: Code): State | undefined {
    if (code === null) return nok(code);
    if (code === SECTION_SIGN) {
      // "§1 and §2" fails here: the second sign follows a space.
      if (isWhiteSpace(last)) return nok(code);
      writer.beginClosing();
      closingLength = 0;
      return closing(code);
    }
    last = code;
    writer.write(code);
    return code === BACKSLASH ? escaped : content;
  }

  function closing(code: Code): State | undefined {
    if (code === SECTION_SIGN) {
      effects.consume(code);
      closingLength++;
      return closing;
    }
    // In "§§b§c§§" the single sign has length 1 and not 2, so it turns into content and the search
    // goes on up to the last two.
    if (closingLength === openingLength) {
      writer.close();
      return ok(code);
    }
    last = SECTION_SIGN;
    writer.resumeContent();
    return content(code);
  }

  function escaped(code: Code): State | undefined {
    if (code === null) return nok(code);
    last = code;
    writer.write(code);
    return content;
  }
}

/** Writes the tokens that the standard math syntax has, so that what reads those reads these. */
class MathWriter {
  readonly #effects: Effects;
  /**
   * Whether a data token is open at the moment. Tokens must be left in the order opposite to that
   * in which they were entered, so each method relies on this.
   */
  #hasData = false;
  #closing: Token | undefined;

  constructor(effects: Effects) {
    this.#effects = effects;
  }

  open(): void {
    this.#effects.enter('mathText');
    this.#effects.enter('mathTextSequence');
  }

  beginContent(): void {
    this.#effects.exit('mathTextSequence');
  }

  write(code: Code): void {
    // micromark wants a line ending in a token of its own, so the data is closed before it and
    // opened anew by the next character.
    if (isLineEnding(code)) {
      this.#endData();
      this.#effects.enter('lineEnding');
      this.#effects.consume(code);
      this.#effects.exit('lineEnding');
      return;
    }
    if (!this.#hasData) this.#effects.enter('mathTextData');
    this.#hasData = true;
    this.#effects.consume(code);
  }

  /** What follows may be the end, or turn out to be content after all. */
  beginClosing(): void {
    this.#endData();
    this.#closing = this.#effects.enter('mathTextSequence');
  }

  resumeContent(): void {
    // The token was entered as a closing one and is still open. Renaming it makes the signs
    // already consumed part of the data, with no need to go back, and the next characters continue
    // it.
    if (this.#closing) this.#closing.type = 'mathTextData';
    this.#hasData = true;
  }

  close(): void {
    this.#effects.exit('mathTextSequence');
    this.#effects.exit('mathText');
  }

  #endData(): void {
    // Nothing is open directly after the opening signs or a line ending, and leaving a token then
    // would close the wrong one.
    if (this.#hasData) this.#effects.exit('mathTextData');
    this.#hasData = false;
  }
}

function isLineEnding(code: Code): boolean {
  // micromark gives line endings the codes -5 to -3, while -2 and -1 stand for tabs and the spaces
  // that they fill.
  return code !== null && code < -2;
}

function isWhiteSpace(code: Code): boolean {
  // Negative codes are tested first, as they are no characters that the pattern could match.
  return code === null || code < 0 || /\s/.test(String.fromCharCode(code));
}

function isDigit(code: Code): boolean {
  return code !== null && code >= 48 && code <= 57;
}
