import { createStore, del, get } from 'idb-keyval';
import { readLocally } from '#renderer/shared/storage/keep-locally.ts';
import { storedRecord } from '#renderer/shared/storage/stored-record.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { type TypedQuestions, typedQuestionsSchema } from './typed-questions.ts';

const log = areaLog('CHAT');

const store = createStore('drafts', 'questions');
const record = storedRecord<TypedQuestions>({ schema: typedQuestionsSchema, upgrades: [(drafts) => drafts] });

/**
 * Earlier versions had one record of typed questions for each project, first in `localStorage` and not encrypted.
 * Answers what deletes it if it has been shown.
 */
export async function takeEarlierDrafts(
  projectId: number,
  show: (typed: TypedQuestions) => boolean,
): Promise<{ delete(): Promise<void> } | undefined> {
  const localKey = `drafts:${projectId}`;
  try {
    const stored = (await get<string>(projectId, store)) ?? readLocally(localKey);
    if (!stored) return undefined;
    const unsealed = record.fromText(stored) ? null : await window.torvan.auth.unsealText(stored);
    const drafts = record.fromText(unsealed?.ok ? unsealed.data : stored);
    if (!drafts || !show(drafts)) return undefined;
  } catch (error) {
    log.warn('이전 버전의 초안 읽기 실패', error);
    return undefined;
  }
  return {
    async delete() {
      localStorage.removeItem(localKey);
      await del(projectId, store);
    },
  };
}
