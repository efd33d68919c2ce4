import { areaLog } from '#shared/log/area-log.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';

const log = areaLog('CHAT');

interface PluginContext {
  conversationId: string;
}

/** Gets the events of all runs. `handleEvent` returns true for an event that nothing else should get. */
export interface StreamPlugin {
  onRunStart(context: PluginContext): void;
  handleEvent(event: RunEvent, context: PluginContext): boolean;
  /** Called when the run has ended in any way. Returns which lists of conversations must be read again. */
  onRunFinally(context: PluginContext): { refetchConversationsType: 'all' | 'active' };
}

const plugins = new Set<StreamPlugin>();

export function registerStreamPlugin(plugin: StreamPlugin): () => void {
  plugins.add(plugin);
  return () => void plugins.delete(plugin);
}

/**
 * Starts the plugins for a run. Plugins that are registered later join it, and those that are removed stay until it
 * ends.
 */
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

/** Logs an error of a plugin, so that it doesn't break the answer. */
function guarded<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch (error) {
    log.error('스트림 플러그인 실패', error);
    return undefined;
  }
}
