import { t } from 'i18next';
import type {
  ApprovalDetail,
  ApprovalOption,
  ApprovalRequest,
} from '#renderer/features/chat/approvals/approval-registry.ts';
import { withUnseen } from '#renderer/shared/with-unseen.ts';
import type { PcRequest } from '#shared/computer-use/approval-cards.ts';
import { allowOptions, textDetails } from './card-parts.ts';

type PcCard = Pick<ApprovalRequest, 'kind' | 'title' | 'description' | 'details' | 'options'>;

/** Asks for consent to run a command, or to change files or open documents. */
export function pcCard(request: PcRequest): PcCard {
  return { kind: 'write', ...asked[request.tool](request), options: optionsOf(request) };
}

const asked: Record<PcRequest['tool'], (request: PcRequest) => Omit<PcCard, 'kind' | 'options'>> = {
  shell: ({ purpose, command = '', notes }) => ({
    title: t('computerUse:chat.pcShellTitle'),
    description: t('computerUse:chat.pcShellDescription'),
    details: [
      ...(purpose ? [{ label: t('computerUse:chat.pcPurposeLabel'), value: purpose, mono: false }] : []),
      commandDetail(command),
      ...notesDetails(notes),
    ],
  }),
  upload: ({ paths = [] }) => ({
    title: t('computerUse:chat.pcUploadTitle'),
    description: t('computerUse:chat.pcUploadDescription'),
    details: [
      { label: t('computerUse:chat.pcFilesLabel'), value: paths.map(withUnseen).join('\n'), wrap: true },
    ],
  }),
  save: ({ target = '', overwrite, notes }) => ({
    title: overwrite ? t('computerUse:chat.pcOverwriteTitle') : t('computerUse:chat.pcSaveTitle'),
    description: overwrite
      ? t('computerUse:chat.pcOverwriteDescription')
      : t('computerUse:chat.pcSaveDescription'),
    details: [
      { label: t('computerUse:chat.pcTargetLabel'), value: withUnseen(target), wrap: true },
      ...notesDetails(notes),
    ],
  }),
  trash: ({ paths = [], projectDocs = 0 }) => {
    const name = withUnseen(paths[0]?.split(/[\\/]/).findLast(Boolean) ?? '');
    const summary =
      paths.length > 1
        ? t('computerUse:chat.pcTrashSummaryMany', { name, count: paths.length - 1 })
        : t('computerUse:chat.pcTrashSummary', { name });
    const documents = projectDocs ? t('computerUse:chat.pcTrashProjectDocs', { count: projectDocs }) : '';
    return {
      title: t('computerUse:chat.pcTrashTitle'),
      description: documents ? `${summary} · ${documents}` : summary,
      details: [
        {
          label: t('computerUse:chat.pcTrashPathsLabel'),
          value: paths.map(withUnseen).join('\n'),
          wrap: true,
          collapsed: true,
        },
      ],
    };
  },
  office: ({ target = '', overwrite, office, command, notes }) => ({
    title: overwrite ? t('computerUse:chat.pcOverwriteTitle') : t(officeTexts[office?.kind ?? 'edit'].title),
    description: t(officeTexts[office?.kind ?? 'edit'].description),
    details: [
      { label: t('computerUse:chat.pcOfficeDocumentLabel'), value: withUnseen(target), wrap: true },
      ...textDetails(t('computerUse:chat.pcOfficeActionLabel'), office?.summary ?? ''),
      ...(command ? [commandDetail(command)] : []),
      ...notesDetails(notes),
    ],
  }),
};

const officeTexts = {
  edit: {
    title: 'computerUse:chat.pcOfficeEditTitle',
    description: 'computerUse:chat.pcOfficeDescription',
  },
  save: {
    title: 'computerUse:chat.pcOfficeSaveTitle',
    description: 'computerUse:chat.pcOfficeSaveDescription',
  },
  close: {
    title: 'computerUse:chat.pcOfficeCloseTitle',
    description: 'computerUse:chat.pcOfficeCloseDescription',
  },
} as const;

/** Without empty lines, which could push the others out of view. */
function commandDetail(command: string): ApprovalDetail {
  const lines = command.split(/\r?\n/).filter((line) => line.trim());
  return {
    label: t('computerUse:chat.pcCommandLabel'),
    value: lines.map(withUnseen).join('\n'),
    wrap: true,
  };
}

function notesDetails(notes: readonly string[] = []): ApprovalDetail[] {
  return textDetails(t('computerUse:chat.pcNotesLabel'), notes.join('\n'));
}

function optionsOf({ tool, conversationAllow }: PcRequest): ApprovalOption[] {
  // Uploading, saving and deleting files needs consent each time.
  const canBeAlways = conversationAllow === true && (tool === 'shell' || tool === 'office');
  return allowOptions(canBeAlways ? t('computerUse:chat.pcAllowConversation') : undefined);
}
