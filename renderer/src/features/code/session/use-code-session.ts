import { useCallback, useEffect, useReducer, useRef, useState } from 'react';
import { isDone } from '#renderer/shared/errors/ipc-failure.ts';
import { isAutoApproved } from '#shared/code/approvals.ts';
import type { ApprovalDecision, CodeAgentEvent } from '#shared/code/events.ts';
import type { CodeModel, FolderAccess } from '#shared/ipc/namespaces/code.ts';
import { isWaiting } from './transcript-entries.ts';
import { initialState, transcriptReducer } from './transcript-reducer.ts';

/** The agent server needs a while to find a title after the first turn. */
const TITLE_DELAY_MS = 4000;

let lastLocalId = 0;

function nextLocalId(prefix: 'u' | 'e'): string {
  lastLocalId++;
  return `${prefix}-${lastLocalId}`;
}

interface CodeSessionOptions {
  projectPath: string;
  /** The session to continue. Null for a new one. */
  sessionId: string | null;
  /** Called when the list of sessions may have changed. */
  onSessionsChanged(sessionId: string | null): void;
  onPreviewRequested(url: string): void;
  onTurnEnded(): void;
}

/** Starts a session of the agent in a folder, and follows it until the component is unmounted. */
export function useCodeSession(options: CodeSessionOptions) {
  const { projectPath } = options;
  const [state, dispatch] = useReducer(transcriptReducer, initialState);
  const [models, setModels] = useState<readonly CodeModel[]>([]);
  const [model, setModel] = useState('');
  const latest = useRef({ options, state });
  useEffect(() => {
    latest.current = { options, state };
  });
  const [own] = useState(() => ({
    sessionId: options.sessionId,
    hasStarted: false,
    isShown: false,
    /** Whether the page was opened during a turn, so that the beginning of that turn must be read from the history. */
    needsHistory: false,
    titleTimer: undefined as ReturnType<typeof setTimeout> | undefined,
  }));

  const reportSessions = useCallback(() => {
    if (own.isShown) latest.current.options.onSessionsChanged(own.sessionId);
  }, [own]);
  const handleEvent = useCallback(
    (event: CodeAgentEvent) => dispatch({ type: 'event', event, id: nextLocalId('e'), at: Date.now() }),
    [],
  );
  const loadHistory = useCallback(async () => {
    const history = await window.torvan.code.history();
    if (isDone(history)) dispatch({ type: 'history_loaded', items: history.data });
  }, []);
  const loadChangedFiles = useCallback(async () => {
    const changed = await window.torvan.code.changedFiles();
    if (changed.ok) dispatch({ type: 'changed_files', files: changed.data });
  }, []);

  const start = useCallback(
    async (wantedModel: string, sessionId: string | null) => {
      dispatch({ type: 'starting' });
      const request = { projectPath, model: wantedModel, ...(sessionId !== null && { sessionId }) };
      const started = await window.torvan.code.start(request);
      if (!own.isShown) return;
      if (!started.ok) {
        dispatch({ type: 'start_failed', error: started.error });
        return;
      }
      const session = started.data;
      own.sessionId = session.sessionId;
      own.needsHistory = session.runningSince !== null;
      dispatch({ type: 'started', session });
      // While a turn runs, the session keeps its model.
      setModel(session.model);
      reportSessions();
      if (session.sessionId === null) return;
      await loadHistory();
      if (session.runningSince !== null) {
        const waiting = await window.torvan.code.pendingApprovals();
        if (isDone(waiting)) waiting.data.forEach(handleEvent);
      }
      await loadChangedFiles();
    },
    [projectPath, own, reportSessions, handleEvent, loadHistory, loadChangedFiles],
  );

  useEffect(() => {
    own.isShown = true;
    const stop = window.torvan.code.setListener('event', (event) => {
      if (event.type === 'preview_requested') {
        latest.current.options.onPreviewRequested(event.url);
        return;
      }
      handleEvent(event);
      if (event.type !== 'turn_ended') return;
      if (own.needsHistory) void loadHistory();
      own.needsHistory = false;
      void loadChangedFiles();
      latest.current.options.onTurnEnded();
      reportSessions();
      clearTimeout(own.titleTimer);
      own.titleTimer = setTimeout(reportSessions, TITLE_DELAY_MS);
    });
    return () => {
      own.isShown = false;
      clearTimeout(own.titleTimer);
      stop();
    };
  }, [own, handleEvent, loadHistory, loadChangedFiles, reportSessions]);

  const loadModels = useCallback(async () => {
    dispatch({ type: 'starting' });
    const answer = await window.torvan.code.models();
    const [first] = answer.ok ? answer.data : [];
    if (!answer.ok || !first) {
      dispatch({ type: 'start_failed', error: answer.ok ? 'no models' : answer.error });
      return;
    }
    setModels(answer.data);
    setModel(first.id);
    await start(first.id, own.sessionId);
  }, [own, start]);

  useEffect(() => {
    if (projectPath === '' || own.hasStarted) return;
    own.hasStarted = true;
    void loadModels();
  }, [projectPath, own, loadModels]);

  const respond = async (requestId: string, decision: ApprovalDecision) => {
    const answer = await window.torvan.code.respondApproval(requestId, decision);
    if (isDone(answer)) dispatch({ type: 'approval_decided', requestId, decision });
  };

  return {
    state,
    models,
    model,
    respond,

    /** Starts the session again, with another model or after an error. */
    restart(wantedModel = model): void {
      setModel(wantedModel);
      void (models.length === 0 ? loadModels() : start(wantedModel, own.sessionId));
    },

    startAnew: () => void start(model, null),

    /** Resolves to whether the agent has received the text. */
    async send(text: string): Promise<boolean> {
      dispatch({ type: 'prompt_sent', id: nextLocalId('u'), text, at: Date.now() });
      const sent = await window.torvan.code.sendPrompt(text);
      if (!sent.ok) {
        dispatch({ type: 'prompt_failed', error: sent.error });
        return false;
      }
      if (sent.data !== own.sessionId) {
        own.sessionId = sent.data;
        dispatch({ type: 'session_assigned', sessionId: sent.data });
        reportSessions();
      }
      return true;
    },

    interrupt: async () => void isDone(await window.torvan.code.interrupt()),

    async setAutoApprove(isOn: boolean): Promise<void> {
      const answer = await window.torvan.code.setAutoApprove(isOn);
      if (!isDone(answer)) return;
      const session = answer.data;
      dispatch({ type: 'session_updated', session });
      if (!session.autoApprove) return;
      const waiting = latest.current.state.items.filter(isWaiting);
      for (const { id, approvalKind } of waiting) {
        if (isAutoApproved(approvalKind, session.sandboxed)) await respond(id, 'once');
      }
    },

    async setAccess(access: FolderAccess): Promise<void> {
      const answer = await window.torvan.code.setFolderAccess(projectPath, access);
      if (isDone(answer)) await start(model, own.sessionId);
    },
  };
}
