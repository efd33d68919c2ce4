import picomatch from 'picomatch';
import { comparableName } from '#shared/documents/names.ts';

const options = { dot: true, nocase: true, nonegate: true, posix: true, strictBrackets: true };
/** What the expression of a glob looks like that nothing can match. */
const MATCHES_NOTHING = '$^';

/** Whether a rule for the files of a folder can be understood. */
export function validateGlobPattern(pattern: string): boolean {
  try {
    return picomatch.makeRe(pattern, options).source !== MATCHES_NOTHING;
  } catch {
    return false;
  }
}

export type PathTest = (path: string, name: string) => boolean;

/**
 * Tests paths relative to a folder, with "/" between their parts. A rule without "/" is about names at any
 * depth. Letter case never counts, and neither does the form in which a disk keeps composed letters.
 */
export function createGlobTest(patterns: readonly string[]): PathTest {
  const nameRules: RegExp[] = [];
  const pathRules: RegExp[] = [];
  for (const pattern of patterns) {
    const rules = pattern.includes('/') ? pathRules : nameRules;
    rules.push(picomatch.makeRe(comparableName(pattern), options));
  }
  return (path, name) => matchesAny(nameRules, name) || (pathRules.length > 0 && matchesAny(pathRules, path));
}

function matchesAny(rules: readonly RegExp[], text: string): boolean {
  if (rules.length === 0) return false;
  const comparable = comparableName(text);
  return rules.some((rule) => rule.test(comparable));
}
