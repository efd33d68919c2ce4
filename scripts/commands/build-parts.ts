import { builders } from '../building/builders.ts';

// Nothing goes on building once the command that asked for it has ended.
process.on('disconnect', () => process.exit(1));
const names = process.argv.slice(2) as (keyof typeof builders)[];
await Promise.all(names.map((name) => builders[name]()));
process.exit();
