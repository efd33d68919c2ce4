import type { DocumentRemark } from '#shared/service-api/documents.ts';

/** The document can't be read, for a reason that its user can hear. */
export class UnreadableDocument extends Error {
  readonly remark: DocumentRemark;

  constructor(errorKey: string, errorParams?: DocumentRemark['error_params']) {
    super(errorKey);
    this.remark = { error_key: errorKey, ...(errorParams && { error_params: errorParams }) };
  }
}
