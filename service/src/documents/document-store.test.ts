/*
 * Runs the store against a new database in a temporary folder.
 */
import { expect, test } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import { openDatabase } from '../storage/database.ts';
import { DocumentStore } from './document-store.ts';

test('what an earlier version gave up without a reason is read once more, and only once', () => {
  const database = openDatabase(createTempDirectory());
  database.sql.run`
    insert into accounts (id, email, username, language, is_email_verified) values (1, 'a@b.c', 'a', 'en', 1)`;
  // The row goes in past the store, so it is FAILED without a row in `document_remarks`, and
  // `unfinished()` turns just such documents back to PROCESSING.
  database.sql.run`
    insert into documents (id, account_id, md5_hash, filename, content_type, status)
    values (7, 1, 'md5', 'orders.xlsx', '', 'FAILED')`;
  const documents = new DocumentStore(database);
  expect(documents.unfinished()).toEqual([7]);
  // Without a remark this stores the JSON text `null`, which counts as a row there.
  documents.markFailed(7);
  expect(documents.unfinished()).toEqual([]);
  database.close();
});
