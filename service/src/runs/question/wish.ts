import type { StoredArtifact } from '../../artifacts/artifact-store.ts';
import { type AskedFile, askedFile } from '../../artifacts/asked-file.ts';
import { type AskedDraft, askedDraft } from '../../canvases/asked-draft.ts';

/** What a question wants beside an answer, and what it is about without that. */
export interface Wish {
  about: string;
  file?: AskedFile;
  draft?: AskedDraft;
}

/** The question decides; where it only says what about, the instructions that came with it. */
export function readWish(question: string, instructions = '', latest?: StoredArtifact): Wish {
  const draft = askedDraft(question);
  if (draft) return { about: draft.about, draft };
  const file = askedFile(question, latest);
  if (file) return { about: file.about, file };
  for (const line of instructions.split('\n')) {
    if (askedDraft(line))
      return { about: question, draft: { title: question.split('\n', 1)[0] ?? '', about: question } };
    const { format } = askedFile(line) ?? {};
    if (format) return { about: question, file: { format, about: question } };
  }
  return { about: question };
}

/** For a client that can't open canvases: there a draft is a file. */
export function withoutCanvas({ draft, ...wish }: Wish): Wish {
  return draft ? { ...wish, file: { ...draft, format: 'docx' } } : wish;
}
