import { createWindowHandlers } from '../core/close-guard/handlers.ts';
import { createConfigHandlers } from '../core/config/handlers.ts';
import type { IpcHandlerRegistry } from '../core/ipc/handler-registry.ts';
import { createAppHandlers } from '../core/shell/handlers.ts';
import { createUpdaterHandlers } from '../core/updater/handlers.ts';
import { createAuthHandlers, createSurveyHandlers } from '../features/auth/handlers.ts';
import { createOgMetadataHandlers } from '../features/link-metadata/handlers.ts';
import { OgMetadataFetcher } from '../features/link-metadata/og-metadata-fetcher.ts';
import { createSimilaritySearchHandlers } from '../features/similarity-search/handlers.ts';
import { SimilaritySearches } from '../features/similarity-search/similarity-searches.ts';
import type { ServiceContainer } from './container.ts';

/** What answers the pages. A namespace whose service does not exist is left out, and its calls fail. */
export function createMessageHandlers(services: ServiceContainer): IpcHandlerRegistry {
  return {
    app: createAppHandlers(services.appShellCommands, services.shortcutScopeManager),
    auth: createAuthHandlers(services.authCommands, services.authSession),
    config: createConfigHandlers(services.configService),
    ogMetadata: createOgMetadataHandlers(new OgMetadataFetcher()),
    similaritySearch: createSimilaritySearchHandlers(new SimilaritySearches()),
    survey: createSurveyHandlers(services.surveyApi),
    updater: createUpdaterHandlers(services.autoUpdateService),
    window: createWindowHandlers(services.closeGuard),
  };
}
