import { Hono } from 'hono';
import { compress } from 'hono/compress';
import { cors } from 'hono/cors';
import { HTTPException } from 'hono/http-exception';
import { areaLog } from '#shared/log/area-log.ts';
import type { Failure } from '#shared/service-api/answers.ts';
import type { AccountStore } from './accounts/account-store.ts';
import { googleRoutes } from './accounts/google-routes.ts';
import { passwordResetRoutes } from './accounts/password-reset-routes.ts';
import type { Sessions } from './accounts/sessions.ts';
import { signInRoutes } from './accounts/sign-in-routes.ts';
import { signUpRoutes } from './accounts/sign-up-routes.ts';
import { passwordChangeRoutes, temporaryPasswordPage } from './accounts/temporary-password-routes.ts';
import type { ToolCalls } from './acting/tool-calls.ts';
import type { AnswerThreads } from './answers/answer-threads.ts';
import { artifactRoutes } from './artifacts/artifact-routes.ts';
import type { ArtifactStore } from './artifacts/artifact-store.ts';
import type { Artifacts } from './artifacts/artifacts.ts';
import { canvasRoutes } from './canvases/canvas-routes.ts';
import type { CanvasStore } from './canvases/canvas-store.ts';
import { codeRoutes } from './code/code-routes.ts';
import { composerRoutes } from './conversations/composer-routes.ts';
import { conversationRoutes } from './conversations/conversation-routes.ts';
import type { ConversationStore } from './conversations/conversation-store.ts';
import { feedbackRoutes } from './conversations/feedback-routes.ts';
import type { FeedbackStore } from './conversations/feedback-store.ts';
import type { ImageStore } from './conversations/image-store.ts';
import type { BusinessDatabases } from './databases/business-databases.ts';
import { databaseRoutes } from './databases/database-routes.ts';
import { devRoutes } from './dev/dev-routes.ts';
import { withDeveloperCode } from './dev/developer-code.ts';
import { ErrorReports, errorReportRoutes } from './dev/error-reports.ts';
import type { TroubleList } from './dev/trouble.ts';
import { diagnosticsRoutes } from './diagnostics/diagnostics-routes.ts';
import type { DiagnosticsStore } from './diagnostics/diagnostics-store.ts';
import type { DocumentLinks } from './documents/document-links.ts';
import type { DocumentReader } from './documents/document-reader.ts';
import { documentRoutes } from './documents/document-routes.ts';
import type { DocumentStore } from './documents/document-store.ts';
import type { ProcessingQueue } from './documents/processing-queue.ts';
import { uploadRoutes } from './documents/upload-routes.ts';
import { evidenceRoutes } from './evidence/evidence-routes.ts';
import { knownCallers } from './http/known-callers.ts';
import { instructionRoutes } from './instructions/instruction-routes.ts';
import type { InstructionStore } from './instructions/instruction-store.ts';
import { integrationRoutes } from './integrations/integration-routes.ts';
import type { IntegrationStore } from './integrations/integration-store.ts';
import type { Mailer } from './mails/mailer.ts';
import { projectRoutes } from './projects/project-routes.ts';
import type { ProjectStore } from './projects/project-store.ts';
import { runRoutes } from './runs/run-routes.ts';
import type { Runs } from './runs/runs.ts';
import type { TaskStore } from './runs/task-store.ts';
import { scheduledJobRoutes } from './scheduled-jobs/job-routes.ts';
import type { JobStore } from './scheduled-jobs/job-store.ts';
import type { RunStore } from './scheduled-jobs/run-store.ts';
import type { Scheduler } from './scheduled-jobs/scheduler.ts';
import type { ServiceSettings } from './settings/service-settings.ts';
import type { Database } from './storage/database.ts';
import type { FullDisk } from './storage/full-disk.ts';
import type { StoredFiles } from './storage/stored-files.ts';
import type { Tokens } from './storage/tokens.ts';
import { surveyRoutes } from './surveys/survey-routes.ts';
import { teamRoutes } from './teams/team-routes.ts';
import type { TeamStore } from './teams/team-store.ts';
import { responseRoutes } from './tool-responses/response-routes.ts';
import type { ResponseStore } from './tool-responses/response-store.ts';

const log = areaLog('SERVICE');

export interface AppParts {
  /** Where clients and browsers reach the service. */
  address: string;
  isDevelopment: boolean;
  settings: ServiceSettings;
  database: Database;
  disk: FullDisk;
  tokens: Tokens;
  mailer: Mailer;
  accounts: AccountStore;
  sessions: Sessions;
  teams: TeamStore;
  projects: ProjectStore;
  documents: DocumentStore;
  links: DocumentLinks;
  files: StoredFiles;
  reader: DocumentReader;
  index: AnswerThreads;
  queue: ProcessingQueue;
  diagnostics: DiagnosticsStore;
  conversations: ConversationStore;
  feedback: FeedbackStore;
  responses: ResponseStore;
  tasks: TaskStore;
  images: ImageStore;
  runs: Runs;
  toolCalls: ToolCalls;
  instructions: InstructionStore;
  artifactStore: ArtifactStore;
  artifacts: Artifacts;
  canvases: CanvasStore;
  jobs: JobStore;
  scheduledRuns: RunStore;
  scheduler: Scheduler;
  integrations: IntegrationStore;
  databases: BusinessDatabases;
  troubles: TroubleList;
}

export function createApp(parts: AppParts): Hono {
  const { database, disk, accounts, sessions, teams, projects, troubles } = parts;
  const errorReports = new ErrorReports();
  const app = new Hono();
  app.notFound((c) => c.json({ detail: 'Not found' } satisfies Failure, 404));
  app.onError((error, c) => {
    if (error instanceof HTTPException)
      return error.res ?? c.json({ detail: error.message } satisfies Failure, error.status);
    if (disk.isReasonOf(error)) return c.json({ detail: 'There is no space left' } satisfies Failure, 507);
    // Nobody waits any more for what was given up.
    if (error.name !== 'AbortError') log.error(`${c.req.method} ${c.req.path} failed:`, error);
    return c.json({ detail: 'The service failed' } satisfies Failure, 500);
  });

  app.use(knownCallers);
  // Ahead of the cross-origin headers: mails hold links that no other page may read.
  const developersOnly = withDeveloperCode(parts.settings.developerCode);
  if (parts.isDevelopment) {
    app.use('/dev/mails', developersOnly).route('/', devRoutes({ ...parts, errorReports }));
    app.use('/dev/temporary-password', developersOnly).route('/', temporaryPasswordPage(parts));
  }
  app.use(
    cors({
      origin: (origin) => origin,
      credentials: true,
      allowMethods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
      allowHeaders: ['content-type', 'accept', 'range'],
      exposeHeaders: ['content-range', 'content-length', 'accept-ranges', 'etag'],
      maxAge: 600,
    }),
  );
  // The list of a large folder's documents takes megabytes.
  app.use(compress({ contentTypeFilter: /^application\/json/ }));
  if (parts.isDevelopment) {
    app.use(troubles.middleware);
    app.use('/auth/google/choose', developersOnly).route('/', googleRoutes(parts));
    app.route('/', errorReportRoutes(errorReports));
  }
  return app
    .route('/', signInRoutes(accounts, sessions))
    .route('/', signUpRoutes(parts))
    .route('/', passwordResetRoutes(parts))
    .route('/', passwordChangeRoutes(parts))
    .route('/', surveyRoutes(database, sessions))
    .route('/', teamRoutes(teams, accounts, sessions))
    .route('/', projectRoutes(projects, sessions))
    .route('/', documentRoutes(parts))
    .route('/', uploadRoutes(parts))
    .route('/', diagnosticsRoutes(parts))
    .route('/', conversationRoutes(parts))
    .route('/', feedbackRoutes(parts))
    .route('/', evidenceRoutes(parts))
    .route('/', runRoutes(parts))
    .route('/', responseRoutes(parts))
    .route('/', composerRoutes(parts))
    .route('/', artifactRoutes(parts))
    .route('/', canvasRoutes(parts))
    .route('/', scheduledJobRoutes(parts))
    .route('/', instructionRoutes(parts))
    .route('/', integrationRoutes(parts))
    .route('/', databaseRoutes(parts))
    .route('/', codeRoutes(parts));
}
