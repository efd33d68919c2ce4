import type { APIClient } from '#shared/http/api-client.ts';
import type { CreateProjectAnswer, CreateProjectRequest } from '#shared/service-api/projects.ts';

export type ProjectApiClient = Pick<APIClient, 'post'>;

export class ProjectApi {
  readonly #client: ProjectApiClient;

  constructor(apiClient: ProjectApiClient) {
    this.#client = apiClient;
  }

  /** Answers the id of the new project. */
  async create(request: CreateProjectRequest): Promise<number> {
    const answer = await this.#client.post<CreateProjectAnswer>('/projects', request, { sendOnce: true });
    return Number(answer.project_id);
  }
}
