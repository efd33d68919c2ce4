import type { AppEvents, AppMethods } from './api/app.ts';
import type { AuthEvents, AuthMethods, SurveyMethods } from './api/auth.ts';
import type { ConfigEvents, ConfigMethods } from './api/config.ts';
import type { ProjectEvents } from './api/project.ts';
import type { OgMetadataMethods, SimilaritySearchMethods } from './api/search.ts';
import type { UpdaterEvents, UpdaterMethods } from './api/updater.ts';
import type { WindowEvents, WindowMethods } from './api/window.ts';
import type { IpcResult } from './contract.ts';

/** What a page may call, by namespace. A namespace is listed once its owner exists. */
export interface IpcMethodMap {
  app: AppMethods;
  auth: AuthMethods;
  config: ConfigMethods;
  ogMetadata: OgMetadataMethods;
  similaritySearch: SimilaritySearchMethods;
  survey: SurveyMethods;
  updater: UpdaterMethods;
  window: WindowMethods;
}

/** What the main process may send to a page: the arguments of each event, by namespace. */
export interface IpcEventMap {
  app: AppEvents;
  auth: AuthEvents;
  config: ConfigEvents;
  project: ProjectEvents;
  updater: UpdaterEvents;
  window: WindowEvents;
}

type AnyFunction = (...args: never[]) => unknown;

type BridgeMethods<Methods> = {
  [Key in keyof Methods]: Methods[Key] extends AnyFunction
    ? (...args: Parameters<Methods[Key]>) => Promise<IpcResult<Awaited<ReturnType<Methods[Key]>>>>
    : never;
};

type BridgeListeners<Events> = {
  /** Returns a function that removes exactly this subscription. */
  setListener<Key extends keyof Events & string>(
    event: Key,
    callback: (...args: Events[Key] extends unknown[] ? Events[Key] : never) => void,
  ): () => void;
};

/** The object that the preload script publishes into every page as `torvan`. */
export type PageBridge = {
  [Namespace in keyof IpcMethodMap]: BridgeMethods<IpcMethodMap[Namespace]> &
    (Namespace extends keyof IpcEventMap ? BridgeListeners<IpcEventMap[Namespace]> : unknown);
};

/**
 * What a handler receives: the page's arguments, then the message event. A page may leave optional
 * arguments out; the event then stands in the place of the first one, so handlers check their type.
 */
type HandlerArguments<Args extends unknown[], MessageEvent> = Args extends []
  ? [event: MessageEvent]
  : Args extends [infer First, ...infer Rest]
    ? [First, ...HandlerArguments<Rest, MessageEvent>]
    : [...{ [Index in keyof Args]: Args[Index] | MessageEvent }, event?: MessageEvent];

/** The handlers behind a namespace. */
export type IpcHandlers<Methods, MessageEvent> = {
  [Key in keyof Methods]: Methods[Key] extends AnyFunction
    ? (
        ...args: HandlerArguments<Parameters<Methods[Key]>, MessageEvent>
      ) => ReturnType<Methods[Key]> | Promise<ReturnType<Methods[Key]>>
    : never;
};

/** Sends the contract's events to one window; never fails when the window has gone. */
export type IpcSenders = {
  [Namespace in keyof IpcEventMap]: {
    [Key in keyof IpcEventMap[Namespace]]: (
      ...args: IpcEventMap[Namespace][Key] extends unknown[] ? IpcEventMap[Namespace][Key] : never
    ) => void;
  };
};
