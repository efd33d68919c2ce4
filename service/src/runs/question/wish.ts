import type { StoredArtifact } from '../../artifacts/artifact-store.ts';
import { type AskedFile, askedFile } from '../../artifacts/asked-file.ts';
import { type AskedDraft, askedDraft } from '../../canvases/drafting/asked-draft.ts';
import { draftTitle } from '../../canvases/drafting/draft-title.ts';
import { readLetter } from '../../canvases/drafting/letter.ts';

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
      return {
        about: question,
        draft: { title: draftTitle(question), about: question, letter: readLetter(question) },
      };
    const { format } = askedFile(line) ?? {};
    if (format) return { about: question, file: { format, about: question } };
  }
  return { about: question };
}

/** For a canvas that was asked for beside the question: a new file, or the answer alone, is then a draft. */
export function draftOf(wish: Wish, question: string): Wish {
  const { about, draft, file } = wish;
  if (draft || file?.earlier) return wish;
  return {
    about,
    draft: { title: file?.title ?? draftTitle(question), about, letter: readLetter(question) },
  };
}

/** For a client that can't open canvases: there a draft is a file. */
export function fileOf({ draft, file }: Wish): AskedFile | undefined {
  return draft ? { ...draft, format: 'docx', isDraft: true } : file;
}
