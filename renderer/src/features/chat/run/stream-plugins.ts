import type { RunEvent } from '#shared/service-api/runs.ts';

interface PluginContext {
  conversationId: string;
}

/** Takes part in every run: it sees each event, and those that it handles go no further. */
export interface StreamPlugin {
  onRunStart(context: PluginContext): void;
  handleEvent(event: RunEvent, context: PluginContext): boolean;
  /** However the run ended; answers which lists of conversations it has changed. */
  onRunFinally(context: PluginContext): { refetchConversationsType: 'all' | 'active' };
}

const plugins = new Set<StreamPlugin>();

export function registerStreamPlugin(plugin: StreamPlugin): () => void {
  plugins.add(plugin);
  return () => void plugins.delete(plugin);
}

/** Whoever has taken part stays to the end, and whoever comes later joins in. */
export function startPlugins(context: PluginContext) {
  const taking = new Set(plugins);
  for (const plugin of taking) guarded(() => plugin.onRunStart(context));
  return {
    handleEvent(event: RunEvent): boolean {
      for (const plugin of plugins) taking.add(plugin);
      return [...taking].some((plugin) => guarded(() => plugin.handleEvent(event, context)) ?? false);
    },
    finish(): 'all' | 'active' {
      const wishes = [...taking].map((plugin) => guarded(() => plugin.onRunFinally(context)));
      return wishes.some((wish) => wish?.refetchConversationsType === 'all') ? 'all' : 'active';
    },
  };
}

/** A plug-in that fails takes no answer with it. */
function guarded<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch (error) {
    console.error('[CHAT] 스트림 플러그인 실패', error);
    return undefined;
  }
}
