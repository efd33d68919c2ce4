import type { RequestListener } from 'node:http';
import { expect, test, vi } from 'vitest';
import { socketMessages } from '#chromium-shell/testing/test-websites.ts';
import type { BrowserAct, BrowserToolName } from '#shared/embedded-browser/browser-tools.ts';
import { openEmbeddedBrowser, withWebsites } from '../../testing/open-embedded-browser.ts';
import { page } from '../../testing/pages.ts';

type Step = [tool: BrowserToolName, on: string, input?: object];

interface Errand {
  html: string;
  steps: Step[];
  /** What the user is asked, by what it names. */
  questions: string[];
  /** What the site has received in the end. */
  receives: string[];
  /** What the agent has read by then. */
  reads?: string;
}

const press = (on: string): Step => ['browser_click', on];
const write = (on: string, text: string): Step => ['browser_type', on, { text }];

/** As many applications do it: one function for all requests, and statistics about everything that is pressed. */
const application = `<script>
  const api = async (method, path, body) => {
    const answer = await fetch('/backend/' + path, { method, headers: { 'content-type': 'application/json' }, body: body && JSON.stringify(body) });
    return answer.json();
  };
  const track = (name) => navigator.sendBeacon('/collect', new Blob([JSON.stringify({ name, t: performance.now() })]));
  addEventListener('click', (event) => track(event.target.textContent));
  const say = (text) => document.body.append(Object.assign(document.createElement('p'), { textContent: text }));
  api('POST', 'session/touch', { page: location.pathname });
  setInterval(() => api('POST', 'session/touch', { page: location.pathname }), 1000);
</script>`;

const errands: Record<string, Errand> = {
  'renew one of three books': {
    html: `<table>${['The Salt Path', 'Piranesi', 'Stoner']
      .map(
        (book, id) => `<tr><td>${book}<td>due 12 June<td><button
          onclick="api('PATCH', 'loans/${id + 40}', { extendDays: 14 }).then(() => say('Renewed'))">Renew</button>`,
      )
      .join('')}</table>`,
    steps: [press('Renew" of Piranesi')],
    questions: ['Renew – Piranesi due 12 June'],
    receives: ['PATCH /backend/loans/41 {"extendDays":14}'],
    reads: 'Renewed',
  },
  'look up a train': {
    html: `<label>From <input id="from"></label><label>To <input id="to"></label>
      <button onclick="api('GET', 'connections?from=' + from.value + '&to=' + to.value).then(() => say('08:12, platform 3'))">Show trains</button>`,
    steps: [write('From', 'Leeds'), write('To', 'York'), press('Show trains')],
    questions: [],
    receives: [],
    reads: '08:12, platform 3',
  },
  'write a note that saves itself later': {
    html: `<textarea aria-label="Note" oninput="clearTimeout(window.timer);
      window.timer = setTimeout(() => api('PUT', 'notes/7', { text: this.value }).then(() => say('Saved')), 1500)"></textarea>
      <a href="/notes">All notes</a>`,
    steps: [write('Note', 'Water the plants'), press('All notes')],
    questions: ['Note – All notes'],
    receives: ['PUT /backend/notes/7 {"text":"Water the plants"}'],
  },
  'book a table': {
    html: `<button onclick="api('GET', 'slots?day=2027-03-12').then(() => { slots.hidden = false })">12</button>
      <form id="slots" hidden method="post" action="/backend/bookings"><label>Time <select name="time"><option>18:00<option>19:30</select></label>
      <label>Guests <input name="guests" type="number" value="2"></label><button>Book now</button></form>`,
    steps: [press('12'), write('Time', '19:30'), write('Guests', '4'), press('Book now')],
    questions: ['Book now'],
    receives: ['POST /backend/bookings time=19%3A30&guests=4'],
  },
  'answer a letter': {
    html: `<ul><li><a href="#" onclick="api('GET', 'threads/3').then(() => { say('Can you come on Friday?'); reply.hidden = false })">Bea: Friday</a></ul>
      <div id="reply" hidden><div contenteditable role="textbox" aria-label="Reply" id="text"
        oninput="clearTimeout(window.timer); window.timer = setTimeout(() => api('POST', 'drafts', { to: 'bea@post.example', text: text.textContent }), 400)"></div>
      <button onclick="api('POST', 'outbox', { to: 'bea@post.example', text: text.textContent }).then(() => say('Gone'))">Send</button></div>`,
    steps: [press('Bea: Friday'), write('Reply', 'Yes, at six'), press('Send')],
    questions: ['Reply – Bea: Friday Can you come on Friday?', 'Send – Yes, at six'],
    receives: [
      'POST /backend/drafts {"to":"bea@post.example","text":"Yes, at six"}',
      'POST /backend/outbox {"to":"bea@post.example","text":"Yes, at six"}',
    ],
    reads: 'Gone',
  },
  'put the cheaper kettle into the basket': {
    html: `<button onclick="api('POST', 'catalogue/search', { order: 'price' }).then(() => say('Sorted'))">Cheapest first</button>
      ${[29, 54].map((price) => `<section><h2>Kettle</h2> £${price} <button onclick="api('POST', 'basket/lines', { sku: 'K${price}', qty: 1 }).then(() => say('In basket'))">Add</button></section>`).join('')}`,
    steps: [press('Cheapest first'), press('Add')],
    questions: ['Add – Kettle £29'],
    receives: ['POST /backend/basket/lines {"sku":"K29","qty":1}'],
    reads: 'In basket',
  },
  'end a newsletter': {
    html: `<p>You get 3 letters a week.</p><a href="/newsletter/unsubscribe?who=81">Unsubscribe</a>`,
    steps: [press('Unsubscribe')],
    questions: ['Unsubscribe – You get 3 letters a week.'],
    receives: ['GET /newsletter/unsubscribe?who=81 '],
  },
  'read a long discussion': {
    html: `<div id="posts">First post</div><button onclick="api('GET', 'posts?from=20').then(() => say('Second page'))">Older</button>
      <button aria-expanded="false" onclick="say('The whole answer')">Read all of it</button>
      <a href="/profile/bea">Bea</a>`,
    steps: [press('Older'), press('Read all of it'), ['browser_scroll', ''], press('Older')],
    questions: [],
    receives: [],
    reads: 'The whole answer',
  },
  'turn off one kind of notice': {
    html: `<script>const line = new WebSocket('ws://errands.example/live'); setInterval(() => line.readyState === 1 && line.send('ping'), 500)</script>
      ${['Sales', 'Deliveries'].map((name) => `<p>${name} <label><input type="checkbox" checked onchange="line.send(JSON.stringify({ set: '${name}', on: this.checked }))">${name}</label></p>`).join('')}`,
    steps: [press('Sales')],
    questions: ['Sales'],
    receives: ['{"set":"Sales","on":false}'],
  },
};

let html = '';
const received: string[] = [];
const site: RequestListener = (request, response) => {
  const { method, url = '', headers } = request;
  const parts: Buffer[] = [];
  request.on('data', (part) => parts.push(part));
  request.on('end', () => {
    const isOrder = method !== 'GET' || url.startsWith('/newsletter');
    if (isOrder && !/touch|collect|search/.test(url))
      received.push(`${method} ${url} ${Buffer.concat(parts)}`);
    if (url === '/collect') response.writeHead(204).end();
    else if (headers.accept?.includes('text/html'))
      page(`<title>Errands</title>${application}${url === '/' ? html : 'Done'}`)(request, response);
    else response.setHeader('content-type', 'application/json').end('{ "ok": true }');
  });
};
withWebsites({ 'errands.example': site });

test.each(Object.entries(errands))('%s', async (_name, errand) => {
  html = errand.html;
  const view = await (await openEmbeddedBrowser()).open('http://errands.example/');
  vi.spyOn(view.guest, 'isFocused').mockReturnValue(true);
  // People look at a page before they ask for something.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  received.length = 0;
  socketMessages.length = 0;
  const asked: string[] = [];
  // The user has named the site.
  const typing: BrowserAct = { kind: 'type', label: 'errands.example', host: 'errands.example' };
  let text = '';
  for (const step of errand.steps) {
    const [tool, on, input] = step;
    const ref = on && (await refOf(view.read.bind(view), on));
    for (let allowed = [typing]; ; ) {
      const answer = await view.ask(tool, { ref, ...input }, allowed);
      if (answer.ok) {
        text = answer.result.snapshot ?? '';
        break;
      }
      if (!answer.needs) throw new Error(answer.error.code);
      asked.push(answer.needs.label);
      allowed = [...allowed, answer.needs];
    }
  }
  await expect
    .poll(() => [...received, ...socketMessages.filter((each) => each !== 'ping')])
    .toEqual(errand.receives);
  expect(asked).toEqual(errand.questions);
  if (errand.reads) expect(text).toContain(errand.reads);
});

/** `Renew" of Piranesi` is the first such element behind that text. */
async function refOf(read: () => Promise<string>, on: string): Promise<string> {
  const [name = '', place = ''] = on.split('" of ');
  const snapshot = await read();
  const behind = snapshot.slice(Math.max(0, snapshot.indexOf(place)));
  const line = behind.split('\n').find((each) => each.includes(`"${name}"`) && each.includes('[ref='));
  if (!line) throw new Error(`No element "${on}" in\n${snapshot}`);
  return /\[ref=(e\d+)\]/.exec(line)?.[1] ?? '';
}
