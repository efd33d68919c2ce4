import { afterAll, beforeAll, expect, test } from 'vitest';
import { askQuestion } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

let service: TestService;
let client: TestClient;
let projectId: number;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
  await addDocuments(client, projectId, [
    {
      filename: 'Form 10-K (v1.2.3).txt',
      content: 'The valve opens at 1.5 bar.\n\nA filter costs £1,250.75.',
    },
    { filename: 'R&D_plan "draft".csv', content: 'Part,Price\nGW-200,12.50\nGW-300,1.5' },
    { filename: '견적서 2026.1.txt', content: '펌프 GW-200의 가격은 1,250.5달러다.' },
  ]);
});
afterAll(() => service.stop());

test.each([
  ['What opens at 1.5 bar?', 'The valve opens at 1.5 bar.'],
  ['What costs £1,250.75?', 'A filter costs £1,250.75.'],
  ['1,250.5달러인 것은?', '펌프 GW-200의 가격은 1,250.5달러다.'],
])('%s', async (question, passage) => {
  expect((await askQuestion(client, projectId, question)).message.content).toContain(passage);
});

/** Between bars, line by line: numbers, names, signs that search engines take for their own, and signs alone. */
const typed = String.raw`
1.5 | -1.5 | .5 | 5. | 1.2.3.4 | 1e5 | 50 % | ½ | ² | １．５ | ١٫٥ | 3:2 | 12/01/2026 | 2026.1.5. | GW-200/300
10-K | v1.2.3 | C++ or C#? | R&D | user@torvan.example | https://torvan.example/a?b=1.5 | Summarise v1.2.3
Form 10-K (v1.2.3).txt | R&D_plan "draft".csv | 견적서 2026.1.txt 요약해 줘 | C:\plans\v1.5.txt | *.txt | ../..
"1.5 bar" | “1.5 bar” | ' | " | "" | «펌프» | What's the pump's price? | price"; drop table documents; --
valve AND 1.5 | valve OR | NOT valve | NEAR(valve 1.5) | own: valve | valve* | ^valve | {valve} | (valve
🔧 | 👩‍🔧 1.5? | valve 🔧🔧 | ㅋㅋㅋ | ? | … | — | % | _ | \ | 1.5 bar가 뭐야? 그리고 v1.2.3은?
Sum of 1.5 and 12.50 | How many parts cost 1.5? | GW-200 가격 합계 | Compare 10-K and 10-Q
Translate "1.5 bar" into Korean | Write a letter about the 10-K`
  .trim()
  .split(/ \| |\n/);

test('whatever people type is answered', async () => {
  const failed: string[] = [];
  for (const question of typed) {
    await askQuestion(client, projectId, question).catch((error: Error) =>
      failed.push(`${question}: ${error.message}`),
    );
  }
  expect(failed).toEqual([]);
});
