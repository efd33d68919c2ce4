import { comparableName } from '#shared/documents/names.ts';
import { createGlobTest, type PathTest } from './globs.ts';

const LITERAL = /^[^*?[\]{}()!|\\/]+$/;

/**
 * Tests whether a file or folder is left out. A folder is left out with all that it holds, so a rule for its
 * content is one for the folder itself. Most rules are plain names at any depth, which one look into a set
 * decides for every file of a folder.
 */
export function createExclusionTest(patterns: readonly string[]): PathTest {
  const names = new Set<string>();
  const beginnings = new Set<string>();
  const others: string[] = [];
  for (const pattern of patterns) {
    const name = nameAtAnyDepth(pattern);
    if (name && LITERAL.test(name)) names.add(comparable(name));
    else if (name?.endsWith('*') && LITERAL.test(name.slice(0, -1))) {
      beginnings.add(comparable(name.slice(0, -1)));
    } else others.push(pattern);
  }
  const matchesOther = createGlobTest(
    others.filter((pattern) => !names.has(comparable(pattern.replace(/\/\*\*$/, '')))),
  );
  const nameBeginnings = [...beginnings];

  return (path, name) => {
    const key = comparable(name);
    return (
      names.has(key) ||
      nameBeginnings.some((beginning) => key.startsWith(beginning)) ||
      matchesOther(path, name)
    );
  };
}

/** The rule's last part when it holds for any folder: "a", "**" + "/a" and "**" + "/a/**" are the same. */
function nameAtAnyDepth(pattern: string): string | undefined {
  return /^\*\*\/([^/]+)(?:\/\*\*)?$/.exec(pattern)?.[1] ?? (pattern.includes('/') ? undefined : pattern);
}

function comparable(name: string): string {
  return comparableName(name).toLowerCase();
}
