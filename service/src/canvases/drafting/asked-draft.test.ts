import { expect, test } from 'vitest';
import { askedDraft } from './asked-draft.ts';
import { readLetter } from './letter.ts';

test.each([
  ['출장비 한도 안내문을 작성해 줘', '출장비 한도 안내문', /^출장비 한도$/],
  ['재택근무에 대한 공지 초안', '재택근무에 대한 공지', /^재택근무에 대한$/],
  [
    '규정집을 바탕으로 신입사원 안내문을 써 줘, 숙박비는 꼭 넣고 두 쪽을 넘지 않게',
    '신입사원 안내문',
    /규정집.*숙박비/,
  ],
  [
    'Write a letter to the landlord about the deposit.',
    'Letter to the landlord about the deposit',
    /about the deposit/,
  ],
  [
    'Write a letter to the council about the lamp as a canvas',
    'Letter to the council about the lamp',
    /the lamp$/,
  ],
  ['Write a canvas about travel costs', 'Travel costs', /^travel costs$/],
  ['출장비에 대한 캔버스를 써 줘', '출장비', /^출장비$/],
  ['캔버스에 출장비 한도 안내문을 써 줘', '출장비 한도 안내문', /^출장비 한도$/],
  ['Write a reply to the landlord saying that we agree', 'Reply to the landlord', /we agree/],
  ['집주인에게 보일러가 고장 났다고 문자 써줘', '집주인에게 문자', /보일러/],
  ['매주 금요일에 청소한다는 안내문 만들어줘', '매주 금요일에 청소한다는 안내문', /금요일/],
  ['Make a notice that the lift stops at 11', 'Notice that the lift stops at 11', /lift stops/],
  [
    'Please write a two-page notice for all staff about the summer party, based on the rules, and mention the dress code.',
    'Notice for all staff about the summer party',
    /summer party.*dress code/,
  ],
])('%s: "%s"', (question, title, about) => {
  expect(askedDraft(question)).toMatchObject({ title, about: expect.stringMatching(about) });
});

test.each(['출장비 한도를 엑셀로 작성해 줘', '월세가 얼마야?', 'where do i write if my purifier is broken'])(
  '%s: no draft',
  (question) => expect(askedDraft(question)).toBeUndefined(),
);

test.each([
  ['a letter that ends this agreement', '', 'With this letter I end this agreement.'],
  ['an email to Ms Osei asking for a discount', 'Ms Osei', 'With this letter I ask for a discount.'],
  ['an email to parents saying that the trip costs £145', 'parents', 'The trip costs £145.'],
  ['a letter to cancel the cleaning contract', '', 'With this letter I cancel the cleaning contract.'],
  ['집주인에게 보증금 반환을 요청하는 편지', '집주인', '보증금 반환을 요청하고자 합니다.'],
  ['정수기 렌탈 해지 통지서', '', '정수기 렌탈 해지 건으로 연락드립니다.'],
  ['집주인에게 보일러가 고장 났다고 문자', '집주인', '보일러가 고장 났습니다.'],
  ['엄마한테 늦는다고 메시지', '엄마', '늦습니다.'],
  ['선생님께 아이가 아파서 결석한다는 문자를', '선생님', '아이가 아파서 결석합니다.'],
  ['집주인에게 수도를 고쳐 달라고 문자 보내게', '집주인', '수도를 고쳐 주세요.'],
  ['소장님께 전등이 나갔다고 문자 보낼 내용', '소장님', '전등이 나갔습니다.'],
  ['a text message to my landlord that the boiler is broken', 'my landlord', 'The boiler is broken.'],
])('%s: its recipient is "%s"', (order, recipient, purpose) => {
  expect(readLetter(order)).toMatchObject({ recipient, purpose });
});
