import { Processes } from '../processes.ts';

/** Starts a program that starts another one in a group of its own, and waits to be killed. */
const processes = new Processes();
const { child } = await processes.start('/bin/sh', ['-c', 'setsid sleep 600 & echo $!; sleep 600']);
child.stdout?.on('data', (inner) => console.log(`${child.pid} ${inner}`.trim()));
