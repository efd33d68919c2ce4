/*
 * Lays out sample approval requests below each other, each in the card that the chat uses. The
 * samples hold only what differs between them; the page fills in the id, source, conversation and
 * time as it renders. Some are long on purpose of layout: a deep path, a command of several lines
 * and a list of 40 files.
 */
import { ApprovalCard } from '#renderer/features/chat/approvals/approval-card.tsx';
import type { ApprovalRequest } from '#renderer/features/chat/approvals/approval-registry.ts';
import styles from './approvals-page.module.css';

/**
 * The three answers are shared by the requests. `as const` keeps `tone` and `id` as literals,
 * which the type of the options may demand.
 */
const decline = { id: 'deny', label: '거부', tone: 'danger' } as const;
const allow = { id: 'once', label: '이번만 허용', tone: 'primary' } as const;
/**
 * Offered only where a request lists it, here for `write` and `computer-start`.
 */
const always = { id: 'always', label: '이 채팅에서 계속 허용', tone: 'default' } as const;

/**
 * Joined by line breaks into one value of three lines, which its detail then wraps.
 */
const command = ['cd /Users/mina/새벽고래', 'mkdir -p 계약/2025', 'mv 계약/*.docx 계약/2025/'].join('\n');

/**
 * Each `kind` may occur only once, since the page takes it as both the React key and the id of the
 * request.
 */
const requests: Omit<ApprovalRequest, 'id' | 'source' | 'conversationId' | 'createdAt'>[] = [
  {
    kind: 'write',
    title: '파일을 덮어쓸까요?',
    description: '같은 이름의 파일이 있어요. 원래 파일은 휴지통으로 보내고 새 파일을 저장해요.',
    details: [{ label: '위치', value: '/Users/mina/새벽고래/계약/2025/고객센터/해지 안내 메일.docx' }],
    options: [allow, always, decline],
  },
  {
    kind: 'host',
    title: 'May Torvan open this page?',
    details: [
      { label: 'Address', value: 'https://prices.example/uk/2025/water-purifiers?sort=price&page=12' },
    ],
    options: [allow, decline],
  },
  {
    kind: 'upload',
    title: '이 파일들을 올릴까요?',
    details: [
      { label: '받는 곳', value: 'https://portal.example', mono: false },
      {
        label: '파일',
        value: Array.from({ length: 40 }, (_, i) => `${i + 1}월 청구서.pdf`).join('\n'),
        collapsed: true,
        wrap: true,
      },
    ],
    options: [allow, decline],
  },
  {
    kind: 'computer-permission',
    title: 'Run this command?',
    details: [{ label: 'Command', value: command, wrap: true }],
    content: <p>It runs in the folder of the project.</p>,
    options: [allow, decline],
  },
  { kind: 'login', title: 'Sign in, then go on', options: [{ id: 'done', label: 'Done', tone: 'primary' }] },
  { kind: 'file', title: '파일을 고르세요', options: [{ id: 'later', label: '나중에', tone: 'default' }] },
  { kind: 'resume', title: '이어서 할까요?', options: [allow, decline] },
  { kind: 'computer-start', title: '컴퓨터를 써도 될까요?', options: [allow, always, decline] },
];

/** What tools may ask their user for, as wide as in the chat. */
export function ApprovalsPage() {
  // Only the first card gets a `position`, so cards with and without one can be compared.
  return (
    <main className={styles.page}>
      {requests.map((request, i) => (
        <ApprovalCard
          key={request.kind}
          request={{ ...request, id: request.kind, source: 'samples', conversationId: '1', createdAt: 0 }}
          position={i === 0 ? { label: '1/2', title: '1/2' } : undefined}
        />
      ))}
    </main>
  );
}
