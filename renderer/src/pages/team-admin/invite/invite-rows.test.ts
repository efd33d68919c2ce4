import { expect, test, vi } from 'vitest';
import { createRow, pasteAddresses, splitAddresses, validEntries } from './invite-rows.ts';
import { sendInvitations } from './send-invitations.ts';

const contentOf = (rows: readonly { email: string; role: string }[]) =>
  rows.map(({ email, role }) => `${email} ${role}`);

test('pasted addresses fill the row and new ones below it', () => {
  const rows = [createRow('', 'admin'), createRow('last@a.example', 'admin')];
  const addresses = splitAddresses('a@a.example, b@a.example;\r\n\n c@a.example\n');
  expect(contentOf(pasteAddresses(rows, rows[0]?.id ?? '', addresses))).toEqual([
    'a@a.example admin',
    'b@a.example member',
    'c@a.example member',
    'last@a.example admin',
  ]);
});

test('empty rows invite nobody, and of two equal addresses the upper one counts', () => {
  const rows = [
    createRow(' '),
    createRow(' a@a.example ', 'admin'),
    createRow('a@a.example', 'member'),
    createRow('A@a.example'),
  ];
  expect(contentOf(validEntries(rows))).toEqual(['a@a.example admin', 'A@a.example member']);
});

test('each role is one request, in the order of the rows, and a failed one stops nothing', async () => {
  const addMembers = vi
    .fn()
    .mockRejectedValueOnce(new Error('[500] Internal Server Error'))
    .mockResolvedValueOnce({
      added: [{ email: 'b@a.example' }],
      failed: [{ email: 'd@a.example', reason: 'unknown' }],
    });
  const result = await sendInvitations(
    [
      { email: 'a@a.example', role: 'member' },
      { email: 'b@a.example', role: 'admin' },
      { email: 'c@a.example', role: 'member' },
      { email: 'd@a.example', role: 'admin' },
    ],
    addMembers,
  );
  expect(addMembers.mock.calls).toEqual([
    [{ role: 'member', emails: ['a@a.example', 'c@a.example'] }],
    [{ role: 'admin', emails: ['b@a.example', 'd@a.example'] }],
  ]);
  expect(result).toEqual({
    added: ['b@a.example'],
    failed: ['a@a.example', 'c@a.example', 'd@a.example: unknown'],
  });
});
