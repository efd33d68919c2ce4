import { AppError } from '#shared/errors/app-error.ts';
import type { FileFailure } from '#shared/ipc/namespaces/doc-sync.ts';
import type {
  ActiveHashesRequest,
  DocumentStatus,
  ServerDocument,
  UploadTicketResult,
  UploadTicketsRequest,
} from '#shared/service-api/documents.ts';
import type { ServiceCalls } from './service-calls.ts';

const GET_DOCUMENTS_TIMEOUT_MS = 10_000;
/** Shorter than it takes until a file that came back is reported, which has to come last. */
const WITHDRAW_DOCUMENTS_TIMEOUT_MS = 2_000;
const REQUEST_UPLOAD_TICKETS_TIMEOUT_MS = 30_000;

/** A document that the service holds for a project. */
export interface RegisteredDocument {
  documentId: number;
  hash: string;
  status: DocumentStatus;
  /** Why it could not be read, or what of it questions don't cover, where the service tells. */
  remark?: FileFailure;
}

/** A file as it is announced to the service. */
export interface TicketRequest {
  filename: string;
  contentType: string;
  md5Hash: string;
  lastModifiedAt: string;
  projectId: number;
  filePath: string;
}

/** A presigned upload target for one content. */
export interface UploadTicket {
  hash: string;
  presignedUrl: string;
  fields: Record<string, string>;
}

export type TicketResult =
  | { kind: 'Ticket'; hash: string; ticket: UploadTicket }
  /** The service has this content already. */
  | { kind: 'AlreadyProcessed'; hash: string }
  | { kind: 'Exclusive'; hash: string; success: boolean; status: DocumentStatus | null; errorCode?: string };

/** What document sync asks of the service. */
export class ServerClient {
  readonly #calls: Pick<ServiceCalls, 'call'>;

  constructor(calls: Pick<ServiceCalls, 'call'>) {
    this.#calls = calls;
  }

  async getDocuments(projectId: number, signal?: AbortSignal): Promise<RegisteredDocument[]> {
    const endpoint = `/v2/projects/${projectId}/documents`;
    const timeoutMs = GET_DOCUMENTS_TIMEOUT_MS;
    const documents = await this.#calls.call({ method: 'GET', endpoint, timeoutMs }, signal);
    return asList<ServerDocument>(documents, endpoint).map(({ document_id, md5_hash, status, remark }) => ({
      documentId: document_id,
      hash: md5_hash,
      status,
      ...(remark && { remark: { errorKey: remark.error_key, errorParams: remark.error_params } }),
    }));
  }

  /** Questions use these documents no more, as their files have gone. */
  async withdrawDocuments(projectId: number, hashes: readonly string[], signal?: AbortSignal): Promise<void> {
    const endpoint = `/v2/projects/${projectId}/documents`;
    const timeoutMs = WITHDRAW_DOCUMENTS_TIMEOUT_MS;
    const body: ActiveHashesRequest = { gone_md5_hashes: [...hashes] };
    await this.#calls.call({ method: 'PATCH', endpoint, timeoutMs, body }, signal);
  }

  async requestUploadTickets(
    requests: readonly TicketRequest[],
    signal?: AbortSignal,
  ): Promise<TicketResult[]> {
    const endpoint = '/documents/upload/bulk';
    const timeoutMs = REQUEST_UPLOAD_TICKETS_TIMEOUT_MS;
    const body: UploadTicketsRequest = {
      documents: requests.map((request) => ({
        filename: request.filename,
        content_type: request.contentType,
        md5_hash: request.md5Hash,
        last_modified_at: request.lastModifiedAt,
        project_id: request.projectId,
        file_path: request.filePath,
      })),
    };
    const answer = await this.#calls.call({ method: 'POST', endpoint, timeoutMs, body }, signal);
    return asList<UploadTicketResult>(Object(answer).results, endpoint).map(toTicketResult);
  }
}

function asList<Item>(value: unknown, endpoint: string): Item[] {
  if (value === null || value === undefined) return [];
  if (Array.isArray(value)) return value;
  const code = ['ServerClient', 'Body'];
  throw new AppError({ code, message: 'The answer holds no list', endpoint, retryable: true });
}

function toTicketResult(result: UploadTicketResult): TicketResult {
  const { success, md5_hash: hash, presigned_url: presignedUrl, status } = result;
  if (success && presignedUrl) {
    return { kind: 'Ticket', hash, ticket: { hash, presignedUrl, fields: result.upload_fields ?? {} } };
  }
  if (success && status && status !== 'PENDING') return { kind: 'AlreadyProcessed', hash };
  return { kind: 'Exclusive', hash, success, status, errorCode: result.error_code };
}
