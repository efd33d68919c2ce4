import type { APIClient } from '#shared/http/api-client.ts';
import type { CreateProjectAnswer, CreateProjectRequest } from '#shared/service-api/projects.ts';

/** A window waits for the answer. */
const TIME_LIMIT_MS = 30_000;

export type ProjectApiClient = Pick<APIClient, 'post'>;

export class ProjectApi {
  readonly #client: ProjectApiClient;

  constructor(apiClient: ProjectApiClient) {
    this.#client = apiClient;
  }

  /** Answers with the id of the new project. */
  async create(request: CreateProjectRequest): Promise<number> {
    const options = { sendOnce: true, signal: AbortSignal.timeout(TIME_LIMIT_MS) };
    const answer = await this.#client.post<CreateProjectAnswer>('/projects', request, options);
    return Number(answer.project_id);
  }
}
