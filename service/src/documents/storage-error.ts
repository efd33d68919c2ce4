/** Uploads are refused in the XML form that clients of object storage read. */
export function storageError(status: number, code: string, message: string): Response {
  const fields = { Code: code, Message: message, RequestId: crypto.randomUUID(), HostId: 'torvan-service' };
  const elements = Object.entries(fields).map(([name, value]) => `<${name}>${value}</${name}>`);
  const body = `<?xml version="1.0" encoding="UTF-8"?>\n<Error>${elements.join('')}</Error>`;
  return new Response(body, { status, headers: { 'Content-Type': 'application/xml' } });
}

export const policyExpired = () =>
  storageError(403, 'AccessDenied', 'Invalid according to Policy: Policy expired.');
export const accessDenied = () => storageError(403, 'AccessDenied', 'Access Denied');
export const storageFull = () => storageError(507, 'InsufficientStorage', 'There is no space left.');
