import i18next from 'i18next';
import { toast } from 'sonner';
import { composers } from '#renderer/features/composer/composer.ts';
import { showChat } from '#renderer/features/layout/layout.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { FilePart } from '#shared/service-api/file-targets.ts';

export interface ArtifactFile {
  conversationId: string;
  artifactId: string;
  filename: string;
}

export interface ChosenPart {
  part: FilePart;
  /** What people call it, if it has a name, such as "B2:C10". */
  name?: string;
  text: string;
}

/** Longer selections are shortened, since the text only reminds the user of what was selected. */
const MAX_TEXT = 2000;

/** Makes a file the target of the next question, in the conversation that has created it. Without a part, all of it. */
export function attachFile(
  { conversationId, artifactId, filename }: ArtifactFile,
  chosen?: ChosenPart,
): void {
  const { part, name, text = '' } = chosen ?? {};
  pageStore.set(viewingChatIdAtom, conversationId);
  composers.chatWindow.setFileContext({
    conversationId,
    target: {
      artifact_id: Number(artifactId),
      label: name ? `${filename} · ${name}` : filename,
      ...(part && { part }),
    },
    selectedContent: text.length > MAX_TEXT ? `${text.slice(0, MAX_TEXT)}…` : text,
  });
  showChat();
  composers.chatWindow.requestFocus();
  toast.success(i18next.t('chat:fileRevisionSelected'));
}
