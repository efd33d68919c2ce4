import { atom } from 'jotai';
import { atomWithStorage } from 'jotai/utils';
import { activePanelAtom, asType } from '#renderer/features/panels/panels.ts';
import { md5ToDocumentAtom, pathToMd5Atom } from '#renderer/features/project/documents.ts';
import { baseName } from '#renderer/shared/paths.ts';

/** Whether questions tell the service which document is on view. */
export const isViewSharedAtom = atomWithStorage('chat.isViewShared', true, undefined, { getOnInit: true });

/** The document on view that a question can be about. */
export const viewedDocumentAtom = atom((get) => {
  const panel = asType('file', get(activePanelAtom));
  const md5 = panel && get(pathToMd5Atom)?.get(panel.filePath);
  const document = md5 === undefined ? undefined : get(md5ToDocumentAtom)?.get(md5);
  if (!panel || document?.status !== 'COMPLETED') return undefined;
  return { id: document.documentId, name: baseName(panel.filePath) };
});

/** What a question says of it. */
export const sharedDocumentIdAtom = atom((get) =>
  get(isViewSharedAtom) ? get(viewedDocumentAtom)?.id : undefined,
);
