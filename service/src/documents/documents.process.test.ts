/*
 * Drives a started service over HTTP: a ticket is requested, the content is sent to the address in
 * it, and the project's listing is asked until reading has ended. One service and one signed-in
 * account serve all the tests, while each test gets a new project. As a document belongs to an
 * account and its content, tests that send the same bytes meet the same document, whatever their
 * project.
 */
import { readdir, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { join } from 'node:path';
import { read, utils, write } from '@e965/xlsx';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject, sendFile, ticketFor, untilRead } from '../testing/test-documents.ts';

let service: TestService;
let client: TestClient;
let projectId: number;
let listing: string;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
});
beforeEach(async () => {
  projectId = await createProject(client);
  listing = `/v2/projects/${projectId}/documents`;
});
afterAll(() => service.stop());

/**
 * Answers the bare `results`, which the tests match with their tickets by position.
 */
const requestTickets = async (...documents: object[]) =>
  (await client.post('/documents/upload/bulk', { documents })).body.results;

test('a document goes from its ticket to COMPLETED, and its content is uploaded once', async () => {
  const ticket = ticketFor(projectId, { filename: '회의록.txt', content: '예산은 3억 원이다.' });
  const [result] = await requestTickets(ticket);
  expect(result).toMatchObject({ success: true, md5_hash: ticket.md5_hash, status: 'PENDING' });
  expect((await client.get(listing)).body).toMatchObject([{ md5_hash: ticket.md5_hash, status: 'PENDING' }]);

  expect((await sendFile(result, '예산은 3억 원이다.')).status).toBe(200);
  expect(await untilRead(client, projectId)).toMatchObject([{ status: 'COMPLETED' }]);

  // The account has this content already, so the second project is only linked to the document.
  // The ticket comes back COMPLETED, without an address to upload to.
  const elsewhere = await createProject(client);
  expect(await requestTickets({ ...ticket, project_id: elsewhere })).toEqual([
    {
      success: true,
      md5_hash: ticket.md5_hash,
      presigned_url: null,
      upload_fields: null,
      status: 'COMPLETED',
    },
  ]);
  expect((await client.get(`/v2/projects/${elsewhere}/documents`)).body).toHaveLength(1);
});

test('a document that cannot be read ends as FAILED, with the reason where there is one to tell', async () => {
  // The three fail in different ways: by the kind of file, by bytes that do not make a text, and
  // by size. `log ` has 4 bytes, so 6 × 1024 × 1024 of them make 24 MiB, over the limit of 20. For
  // the second there is no reason to tell: the store keeps `null` for it, which the listing leaves
  // out.
  const files = [
    { filename: 'program.exe', content: 'MZ' },
    { filename: 'broken.txt', content: Buffer.from([0xff, 0xfe, 0xfd]) },
    { filename: 'dump.txt', content: 'log '.repeat(6 * 1024 * 1024) },
  ];
  const documents = await addDocuments(client, projectId, files);
  expect(documents.map(({ status, remark }) => [status, remark])).toEqual([
    ['FAILED', { error_key: 'UnsupportedExtension' }],
    ['FAILED', undefined],
    [
      'FAILED',
      { error_key: 'FileSizeLimitExceeded', error_params: { MAX_SIZE_MB: 20, SIZE_IN_MB: '24.00' } },
    ],
  ]);
});

// 200 rows more than the 100,000 that are read. The document still ends as COMPLETED, and its
// remark gives both numbers. The line break at the end of the CSV file must not count as a row,
// since both formats have to report 100,200.
test('of a very long table the beginning is read, and the rest is told', async () => {
  const rows = Array.from({ length: 100_200 }, (_, i) => `pump ${i},shelf ${i}`);
  const book = utils.book_new();
  utils.book_append_sheet(book, utils.aoa_to_sheet(rows.map((row) => row.split(','))));
  const documents = await addDocuments(client, projectId, [
    { filename: 'stock.csv', content: `${rows.join('\n')}\n` },
    { filename: 'stock.xlsx', content: write(book, { type: 'buffer' }) },
  ]);
  const remark = { error_key: 'RowsLeftOut', error_params: { MAX_ROWS: 100_000, ROW_COUNT: 100_200 } };
  expect(documents).toMatchObject([
    { status: 'COMPLETED', remark },
    { status: 'COMPLETED', remark },
  ]);
});

test('a document that could not be read is tried again under a name of another kind', async () => {
  const content = 'The pump weighs 12 kilograms.';
  const [failed] = await addDocuments(client, projectId, [{ filename: 'notes.dwg', content }]);
  expect(failed?.status).toBe('FAILED');
  const retry = (filename: string) => requestTickets(ticketFor(projectId, { filename, content }));
  // Another name of the same kind gives no reason to hope for more, so the document stays FAILED
  // and keeps its first name.
  expect(await retry('other.dwg')).toMatchObject([{ status: 'FAILED' }]);
  // Now the kind differs from that of `notes.dwg`, which sets the document to PROCESSING under the
  // new name. The content is there from the first upload, so no address is given.
  expect(await retry('notes.txt')).toMatchObject([{ status: 'PROCESSING', presigned_url: null }]);
  expect(await untilRead(client, projectId)).toMatchObject([{ status: 'COMPLETED' }]);
});

test('documents are found by what they are about, also those that questions leave out', async () => {
  // The third one names the contract only after nine sentences about a pump. It must not be found,
  // since a mention far down does not make it what the document is about.
  const files = [
    { filename: '임대차 계약서.txt', content: '보증금은 5천만 원이다.' },
    { filename: 'Cleaning contract.txt', content: 'The office is cleaned twice a week.' },
    { filename: 'Pump manual.txt', content: `${'The pump is heavy. '.repeat(9)}\n\nKeep the contract.` },
  ];
  await addDocuments(client, projectId, files);
  // An empty list leaves all of them out of questions. Documents that have been read stay in the
  // project even so, and the search has to find them.
  await client.patch(listing, { md5_hashes: [] });
  const [lease, cleaning] = files.map((file) => ticketFor(projectId, file).md5_hash);
  const search = async (about: string) => (await client.post(`${listing}/search`, { about })).body;
  // The Korean question also finds the English contract, after the lease. No file has the year,
  // yet it is listed among the words, each of which comes with the shorter form of it.
  expect(await search('2026년에 맺은 계약서')).toEqual({
    md5_hashes: [lease, cleaning],
    words: [
      ['2026년', '2026'],
      ['계약서', '계약'],
    ],
    unread: 0,
  });
  // The same two in the other order: the one in the language of the question comes first.
  expect((await search('contracts')).md5_hashes).toEqual([cleaning, lease]);
  // Words that would fit any document are dropped, and with none left nothing is found, rather
  // than everything.
  expect(await search('all the documents')).toEqual({ md5_hashes: [], words: [], unread: 0 });
});

test('a document that could not be read is read again on request', async () => {
  const content = Buffer.from([0xff, 0xfe, 0xfd]);
  const [failed] = await addDocuments(client, projectId, [{ filename: 'notes.txt', content }]);
  expect(failed?.status).toBe('FAILED');
  // What was wrong is put right.
  await writeFile(join(service.folder, 'documents', `${failed?.document_id}`, 'original'), 'The pump leaks.');
  // The content was replaced on the disk, past the upload and its check of the hash, so the same
  // document can now be read.
  const retry = (path: string) => client.post(`${path}/${failed?.document_id}/retry`);
  // A document is looked up within the project of the path, so a project that does not hold it
  // answers 404, though the account is the same.
  const elsewhere = await createProject(client);
  expect((await retry(`/v2/projects/${elsewhere}/documents`)).status).toBe(404);
  expect((await retry(listing)).status).toBe(200);
  expect(await untilRead(client, projectId)).toMatchObject([{ status: 'COMPLETED' }]);
});

test('a file that went before it was uploaded is forgotten, unless it comes after all', async () => {
  const ticket = ticketFor(projectId, { filename: 'gone.txt', content: 'gone' });
  const [result] = await requestTickets(ticket);
  // Naming the hash keeps the document in the project while its content is still awaited. The
  // empty list below removes it, as it is PENDING and no longer wanted.
  await client.patch(listing, { md5_hashes: [ticket.md5_hash] });
  expect((await client.get(listing)).body).toMatchObject([{ status: 'PENDING' }]);
  await client.patch(listing, { md5_hashes: [] });
  expect((await client.get(listing)).body).toEqual([]);
  // Only the link to the project was deleted, not the document, so the earlier ticket still works.
  // The upload links the two again before reading starts.
  expect((await sendFile(result, 'gone')).status).toBe(200);
  expect(await untilRead(client, projectId)).toMatchObject([{ status: 'COMPLETED' }]);
});

test('uploads without the announced content, or without a good policy, are refused', async () => {
  const [result] = await requestTickets(ticketFor(projectId, { filename: 'a.txt', content: 'announced' }));
  // Reduces a refusal to its status and the code in its XML body.
  const refusal = async (response: Response) => [
    response.status,
    /<Code>(\w+)</.exec(await response.text())?.[1],
  ];

  expect(await refusal(await sendFile(result, 'another'))).toEqual([400, 'BadDigest']);
  const forged = { ...result, upload_fields: { policy: `${result.upload_fields.policy}x` } };
  expect(await refusal(await sendFile(forged, 'announced'))).toEqual([403, 'AccessDenied']);
  // Neither refusal changed the document or used up the ticket, so the right content is still
  // taken with it.
  expect((await client.get(listing)).body).toMatchObject([{ status: 'PENDING' }]);
  expect((await sendFile(result, 'announced')).status).toBe(200);
});

test('an upload that breaks off leaves nothing behind', async () => {
  const [result] = await requestTickets(ticketFor(projectId, { filename: 'b.txt', content: 'whole' }));
  // The header promises 10,000 bytes, of which far fewer are written, so the service goes on
  // waiting for the rest until the connection breaks.
  const upload = request(result.presigned_url, {
    method: 'POST',
    headers: { 'Content-Type': 'multipart/form-data; boundary=b', 'Content-Length': 10_000 },
  });
  // Destroying the request may raise an error, which would end the test run if nobody listened for
  // it.
  upload.on('error', () => {});
  upload.write(
    `--b\r\nContent-Disposition: form-data; name="policy"\r\n\r\n${result.upload_fields.policy}\r\n`,
  );
  upload.write('--b\r\nContent-Disposition: form-data; name="file"; filename="upload"\r\n\r\nwho');
  const leftovers = () => readdir(join(service.folder, 'temporary'));
  // The upload must have reached the disk before it is broken off. Otherwise the empty folder
  // below would prove nothing.
  await expect.poll(leftovers).toHaveLength(1);
  upload.destroy();
  await expect.poll(leftovers).toEqual([]);
  expect((await client.get(listing)).body).toMatchObject([{ status: 'PENDING' }]);
});

test('the list of many documents travels compressed', async () => {
  // With the project's id in the content, the 50 documents are new to the account and differ from
  // each other.
  const tickets = Array.from({ length: 50 }, (_, i) =>
    ticketFor(projectId, { filename: `${i}.txt`, content: `${projectId} ${i}` }),
  );
  await requestTickets(...tickets);
  const { headers, body } = await client.get(listing);
  expect([headers.get('content-encoding'), body.length]).toEqual(['gzip', 50]);
  // A short answer is sent as it is.
  expect((await client.get('/users/me')).headers.get('content-encoding')).toBeNull();
});

test.each([
  ['table.ods', /\.xlsx$/],
  ['data.json', /\.pdf$/],
])('viewers are told how to show %s', async (filename, shownAs) => {
  // Parses one line of CSV into a workbook, which is then written in the format that the case
  // needs.
  const { Sheets, SheetNames } = read('a,b', { type: 'string' });
  const content = filename.endsWith('json')
    ? '{"a":1}'
    : write({ Sheets, SheetNames }, { type: 'buffer', bookType: 'ods' });
  const [document] = await addDocuments(client, projectId, [{ filename, content }]);
  const { render_url } = (await client.get(`${listing}/${document?.document_id}/render`)).body;
  // Only the path is compared, because a query after it would hide the ending.
  expect(new URL(render_url).pathname).toMatch(shownAs);
});

test('a rendered document serves ranges and is fetched once', async () => {
  // The ending in capitals must come out in small letters in the address, and still count as plain
  // text.
  const [document] = await addDocuments(client, projectId, [
    { filename: 'Notes.TXT', content: '0123456789' },
  ]);
  const { render_url } = (await client.get(`${listing}/${document?.document_id}/render`)).body;
  expect(new URL(render_url).pathname).toMatch(/\.txt$/);

  const whole = await fetch(render_url);
  expect([whole.headers.get('content-type'), await whole.text()]).toEqual(['text/plain', '0123456789']);
  // Both ends of a range are included, so 2-4 gives three of the ten bytes.
  const part = await fetch(render_url, { headers: { Range: 'bytes=2-4' } });
  expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
    206,
    'bytes 2-4/10',
    '234',
  ]);
  const known = await fetch(render_url, { headers: { 'If-None-Match': whole.headers.get('etag') ?? '' } });
  expect(known.status).toBe(304);
  // One character more at the end of the address, and it is no longer accepted.
  expect((await fetch(`${render_url}x`)).status).toBe(403);
});

test('tickets and uploads can be made to fail', async () => {
  const bulk = '/documents/upload/bulk';
  const tickets = ['one', 'two'].map((content) =>
    ticketFor(projectId, { filename: `${content}.txt`, content }),
  );
  // Each effect is set just before the request it should strike, and of the two tickets it strikes
  // the first. Here one result is missing, and what remains belongs to the second ticket.
  await client.post('/dev/trouble', { path: bulk, effect: { kind: 'missing_result' } });
  expect(await requestTickets(...tickets)).toMatchObject([{ md5_hash: tickets[1]?.md5_hash }]);
  await client.post('/dev/trouble', { path: bulk, effect: { kind: 'ticket_without_address' } });
  expect(await requestTickets(...tickets)).toMatchObject([
    { success: true, status: 'PENDING', presigned_url: null },
    { success: true, presigned_url: expect.any(String) },
  ]);
  await client.post('/dev/trouble', {
    path: bulk,
    effect: { kind: 'rejected_document', error_code: 'QUOTA' },
  });
  const results = await requestTickets(...tickets);
  expect(results).toMatchObject([{ success: false, error_code: 'QUOTA' }, { success: true }]);

  // The second result is used because the first ticket was rejected and has no address. `as const`
  // keeps each row a tuple, so that status and text have their own types.
  for (const [kind, status, text] of [
    ['upload_expired', 403, 'Policy expired'],
    ['upload_refused', 403, 'Access Denied'],
    ['storage_full', 507, 'InsufficientStorage'],
  ] as const) {
    await client.post('/dev/trouble', { path: '/storage/documents', effect: { kind } });
    const response = await sendFile(results[1], 'two');
    expect([response.status, await response.text()]).toEqual([status, expect.stringContaining(text)]);
  }
  // The last effect was used up by one upload, and the ticket outlived all three failures.
  expect((await sendFile(results[1], 'two')).status).toBe(200);
});
