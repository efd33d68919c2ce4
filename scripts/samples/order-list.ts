const products = [
  ['GW-100 고래샘 라이트', 249000],
  ['GW-200 고래샘', 489000],
  ['GW-350 고래샘 얼음', 879000],
  ['MH-30 안개고래', 89000],
  ['AP-10 바람고래', 219000],
  ['F-202 활성탄 필터', 21000],
] as const;
const regions = ['서울', '부산', '대구', '광주', '대전', '강원', '제주', '전남'];
const ORDERS = 3000;

/** Orders of half a year as comma-separated values, the same at every call. */
export function writeOrderList(): string {
  const random = numbers(20250101);
  const rows = Array.from({ length: ORDERS }, (_, i) => {
    const day = new Date(Date.UTC(2025, 0, 1 + Math.floor((i * 181) / ORDERS))).toISOString().slice(0, 10);
    const [product, price] = products[random(products.length)] ?? products[0];
    const count = 1 + random(3);
    const status = random(25) === 0 ? '반품' : '배송 완료';
    return [`DW-${25_000 + i}`, day, product, count, price * count, regions[random(regions.length)], status];
  });
  return [['주문번호', '주문일', '제품', '수량', '금액', '지역', '상태'], ...rows]
    .map((cells) => `${cells.join(',')}\r\n`)
    .join('');
}

/** Whole numbers below a limit that look random and never change. */
function numbers(seed: number): (limit: number) => number {
  let state = seed;
  return (limit) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * limit);
  };
}
