import type { Plugin, Rolldown } from 'vite';

const COMMENT = '//# allFunctionsCalledOnLoad';

/**
 * Lets Chromium compile the scripts with which a page starts as a whole, functions included. It stores the result after
 * the second start, and later ones compile nothing. Without the comment it would store only the functions that have run
 * by the time a script has loaded, which leaves out most of the first drawing.
 */
export function compileAtOnce(): Plugin {
  return {
    name: 'compile-at-once',
    // Files are named after their content, which changes after that.
    augmentChunkHash: () => COMMENT,
    generateBundle: {
      // Whatever other plugins put at the beginning of a file has to come after the comment.
      order: 'post',
      handler(_options, bundle) {
        for (const chunk of startingWith(Object.values(bundle))) {
          chunk.code = `${COMMENT}\n${chunk.code}`;
        }
      },
    },
  };
}

/** The entries of the pages, and what they import at once. */
function startingWith(files: (Rolldown.OutputChunk | Rolldown.OutputAsset)[]): Set<Rolldown.OutputChunk> {
  const chunks = new Map(files.flatMap((file) => (file.type === 'chunk' ? [[file.fileName, file]] : [])));
  const found = new Set([...chunks.values()].filter(({ isEntry }) => isEntry));
  for (const { imports } of found) {
    for (const name of imports) {
      const chunk = chunks.get(name);
      if (chunk) found.add(chunk);
    }
  }
  return found;
}
