// Stands in for the application in a test that kills it: starts a long command through the agent and prints its process
// id.
import { existsSync, readFileSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';
import { startAgentTest, takeTurn } from './agent-test.ts';

const agent = await startAgentTest();
const driver = await agent.startDriver();
const session = await driver.openSession({ directory: agent.folder, model: 'anthropic/claude-sonnet-5-5' });
const command = "sh -c 'echo $$ > pid; exec sleep 600'";
void takeTurn(driver, session, `tool shell ${JSON.stringify({ command })}`);
const file = `${agent.folder}/pid`;
while (!existsSync(file) || !readFileSync(file, 'utf8').trim()) await delay(50);
console.log(JSON.stringify({ root: agent.root, pid: Number(readFileSync(file, 'utf8')) }));
