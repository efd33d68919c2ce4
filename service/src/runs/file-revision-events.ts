import type { LanguageCode } from '#shared/i18n/language.ts';
import type { FileTarget } from '#shared/service-api/file-targets.ts';
import { asMarkdown } from '../answers/answer-text.ts';
import { artifactAnswer } from '../artifacts/artifact-answer.ts';
import type { ArtifactStore, StoredArtifact } from '../artifacts/artifact-store.ts';
import type { Artifacts } from '../artifacts/artifacts.ts';
import { type FileRevision, readFileRevision } from '../artifacts/making/revising/read-file-revision.ts';
import type { PartRevision } from '../artifacts/making/revising/revise-part.ts';
import { fileRevisionTexts } from '../artifacts/making/revising/texts.ts';
import { withoutTags } from '../conversations/tags.ts';
import { fileActivity } from './file-events.ts';
import { findLimit } from './question/limits.ts';
import { readWish } from './question/wish.ts';
import type { Said, Turn } from './turn.ts';

export interface FileRevisionNeeds {
  artifacts: Artifacts;
  artifactStore: ArtifactStore;
  print(line: string): void;
}

/** Undefined for questions, for what takes a language model, and for what documents are made into or added to files. */
export function readFileChange(request: string, { part }: FileTarget): FileRevision | 'unknown' | undefined {
  const wish = withoutTags(request);
  if (findLimit(wish)) return undefined;
  const revision = readFileRevision(wish, part?.kind === 'cells');
  if (typeof revision === 'object' && revision.kind === 'add') {
    if (!part) return undefined;
    if (part.kind === 'cells') return 'unknown';
  }
  return revision === 'unknown' && readWish(wish).file ? undefined : revision;
}

/** Makes the next version of a file, in which only the chosen part is different. */
export async function* fileRevisionEvents(
  { artifacts, artifactStore, print }: FileRevisionNeeds,
  { taskId, request }: Turn,
  {
    target,
    revision: asked,
    language,
    findQuotes,
  }: {
    target: FileTarget;
    revision: FileRevision;
    language: LanguageCode;
    /** Yields what the documents say about something, and answers the quotes. */
    findQuotes(about: string): AsyncGenerator<Said, string[]>;
  },
  signal: AbortSignal,
): AsyncGenerator<Said> {
  const texts = fileRevisionTexts[language];
  const chosen = artifactStore.byId(target.artifact_id) as StoredArtifact;
  const quotes = asked.kind === 'add' ? yield* findQuotes(asked.about) : [];
  if (asked.kind === 'add' && quotes.length === 0) return yield texts.nothingFound;
  const revision: PartRevision =
    asked.kind === 'add'
      ? { kind: 'write', texts: quotes }
      : asked.kind === 'write'
        ? { kind: 'write', texts: [asked.text] }
        : asked;

  const activity = fileActivity(chosen.format, chosen.filename);
  yield { ...activity, status: 'running' };
  let made: Awaited<ReturnType<Artifacts['revise']>>;
  try {
    await artifacts.forgetTask(taskId);
    made = await artifacts.revise({ task_id: taskId, chosen, part: target.part, revision }, signal);
  } catch (error) {
    signal.throwIfAborted();
    print(`${chosen.filename} could not be changed: ${error}`);
    yield { ...activity, status: 'failed' };
    return yield texts.failed;
  }
  if (typeof made === 'string') {
    yield { ...activity, status: 'failed' };
    return yield texts[made];
  }
  yield { ...activity, status: 'completed' };
  yield { type: 'artifacts', artifacts: [artifactAnswer(made, request.language)] };
  const link = `[${asMarkdown(made.filename)}](artifact:${made.id})`;
  yield texts.done(link, target.part !== undefined);
}
