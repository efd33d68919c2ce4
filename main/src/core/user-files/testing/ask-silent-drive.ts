import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { userFiles } from '../user-files.ts';

/** Sends many requests to a folder on an unresponsive drive, and others to a healthy one. */
const [silentFolder = '', healthyFile = ''] = process.argv.slice(2);
const questions = Array.from({ length: 10 }, (_, index) => userFiles.stat(join(silentFolder, `${index}`)));
const { size } = await userFiles.stat(healthyFile);
const text = await readFile(healthyFile, 'utf8');
process.send?.({ size, text });
const answers = await Promise.allSettled(questions);
process.send?.(answers.map((answer) => (answer.status === 'rejected' ? answer.reason.code : 'there')));
