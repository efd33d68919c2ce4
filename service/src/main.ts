import { parseArgs } from 'node:util';
import { startService } from './service.ts';
import { readSettings } from './settings/service-settings.ts';

const { values } = parseArgs({
  options: { data: { type: 'string' }, port: { type: 'string' }, dev: { type: 'boolean', default: false } },
});
if (!values.data || !values.port) {
  console.error('Usage: node service/src/main.ts --data DIR --port N [--dev]');
  process.exit(2);
}

const service = await startService({
  folder: values.data,
  port: Number(values.port),
  isDevelopment: values.dev,
  settings: readSettings(),
  print: console.log,
});
console.log(`Torvan service ready at ${service.address}, sign in as ${service.firstAccount}`);

for (const signal of ['SIGTERM', 'SIGINT'] as const) process.once(signal, close);
// Whoever started the service over a channel takes it along, also when it ends without a word.
process.once('disconnect', close);

async function close(): Promise<void> {
  await service.close();
  process.exit();
}
