import type { Point } from '../driver/computer-driver.ts';

export type PanelQuestion =
  | { kind: 'ask_app'; app: string; reason: string }
  | { kind: 'edit'; file: string }
  | { kind: 'confirm'; label: string; key: boolean };

export type PanelAnswer = 'allow' | 'deny' | 'allow_once' | 'allow_always';

export type PanelAction = 'take' | 'stop' | 'resume' | 'login_done' | PanelAnswer;

/** Whether the action answers a question. All others steer the run. */
export const isAnswer = (action: PanelAction): action is PanelAnswer => /^(allow|deny)/.test(action);

/** The border around every display, and the small panel that shows what the agent is doing. */
export interface Overlay {
  setPanelActionHandler(handle: (action: PanelAction) => void): void;
  showRunning(near: Point | null, step: string | null): void;
  updateRunningStep(step: string | null): void;
  showCountdown(secs: number, progress: number): void;
  tickCountdown(secs: number, progress: number): void;
  showHold(): void;
  showLogin(detect: boolean): void;
  showLoginDetected(): void;
  showRecheck(): void;
  showFinal(kind: 'done' | 'stopped'): void;
  /** An earlier question that is still open is answered with "deny". */
  askOnPanel(question: PanelQuestion): Promise<PanelAnswer>;
  answerPanel(answer: PanelAnswer): void;
  closeOverlay(): void;
  glowWindowIds(): number[];
  panelWindowId(): number | null;
  movePanelAwayFrom(point: Point): void;
}
