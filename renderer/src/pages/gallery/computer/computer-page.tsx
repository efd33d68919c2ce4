/*
 * Picks one of three views of computer control by the address and renders it over the sample data
 * of `sample-computer.ts`. The sample bridge is published first, as the views and the bridge
 * listener rely on it. The cards and status lines get their data directly, while the chat is set
 * up through the shared page store and run state.
 */
import { createStore, Provider } from 'jotai';
import { useEffect, useState } from 'react';
import { ApprovalCard } from '#renderer/features/chat/approvals/approval-card.tsx';
import { setKnownMessages } from '#renderer/features/chat/conversations/conversation-api.ts';
import { ChatPanel } from '#renderer/features/chat/panel/chat-panel.tsx';
import { emptyAnswer } from '#renderer/features/chat/run/answer.ts';
import { requestRun, setRun } from '#renderer/features/chat/run/chat-runs.ts';
import { toApprovalCard } from '#renderer/features/computer-use/approval-card.tsx';
import { ComputerBridge } from '#renderer/features/computer-use/computer-bridge.ts';
import { ComputerStatusLine } from '#renderer/features/computer-use/computer-status-line.tsx';
import { computerUseStateAtom } from '#renderer/features/computer-use/run-state.ts';
import { ComputerUseSettings } from '#renderer/features/computer-use/settings/computer-use-settings.tsx';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import styles from './computer-page.module.css';
import { activities, cards, publishSampleComputer, question, states } from './sample-computer.ts';

/**
 * The keys are the values that `?computer=` accepts.
 */
const views = { all: EverythingInChat, chat: Chat, settings: Settings };

/**
 * Shows the parts of computer control with sample data: `?computer=all` for all cards and status lines, `?computer=chat`
 * with or without a `card`, and `?computer=settings&mode=ask`.
 */
export function ComputerPage() {
  // Used for its timing alone: React calls the initializer during the first render, before any
  // view below is rendered. An effect would come after the effects of the children. The state
  // itself is not used.
  useState(publishSampleComputer);
  const name = new URLSearchParams(location.search).get('computer');
  // Without the parameter the lookup is for 'null', which is no key, so the page falls back to all
  // cards and status lines.
  const View = views[name as keyof typeof views] ?? EverythingInChat;
  return <View />;
}

/**
 * The states have no id, so their JSON serves as the key and no two of them may be equal.
 */
function EverythingInChat() {
  return (
    <main className={styles.all}>
      {cards.map((card) => (
        <ApprovalCard key={card.id} request={toApprovalCard(card)} />
      ))}
      <div>
        {states.map((state) => (
          <Provider key={JSON.stringify(state)} store={storeWith(state)}>
            <ComputerStatusLine conversationId="1" />
          </Provider>
        ))}
      </div>
    </main>
  );
}

/**
 * The status line reads its state from an atom, and one store holds one value of it. A store for
 * each line lets all nine states show at once.
 */
function storeWith(state: (typeof states)[number]) {
  const store = createStore();
  store.set(computerUseStateAtom, state);
  return store;
}

/**
 * Sets up a chat in the middle of an answer. The messages and the run of chat '1' are stored
 * before it becomes the viewed chat, so both are there when the panel turns to it.
 */
function Chat() {
  useEffect(() => {
    const run = requestRun({ content: question, files: [], images: [], language: 'en' }, 0);
    setKnownMessages('1', []);
    // Lays the sample steps over an empty answer and marks the run as still streaming.
    setRun('1', { ...run, status: 'streaming', aiMessage: { ...emptyAnswer, activities } });
    pageStore.set(viewingChatIdAtom, '1');
    // What this call returns becomes the cleanup of the effect.
    return ComputerBridge();
  }, []);
  return (
    <QueryProvider>
      <main className={styles.chat}>
        <ChatPanel />
      </main>
    </QueryProvider>
  );
}

function Settings() {
  return (
    <main className={styles.settings}>
      <ComputerUseSettings />
    </main>
  );
}
