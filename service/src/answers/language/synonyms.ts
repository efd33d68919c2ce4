import { stemmer } from 'stemmer';
import { isHangul } from './terms.ts';

/**
 * What people ask about in other words than documents use. Both languages stand together: a question in
 * one finds documents in the other. Korean words count by their beginning.
 */
const groups = `
  월세 임대료 차임 rent
  보증금 예치금 deposit
  계약 약정 협약 contract agreement
  해지 해약 취소 철회 그만두 중단 terminate termination cancel end
  위약금 위약벌 벌금 과태료 penalty fine
  만료 종료 끝나 끝난 마감 expire expiry end deadline
  연장 갱신 renew renewal extend extension
  월급 급여 임금 봉급 연봉 보수 유급 salary wage
  야근 잔업 연장 overtime
  수당 상여 보너스 bonus allowance
  휴가 연차 휴일 holiday leave vacation
  병가 아플 질병 진단 sick sickness illness
  퇴사 퇴직 사직 그만두 resign resignation leaving
  입사 채용 면접 hire hiring recruit join interview
  재택 원격 remote
  출장 travel trip travelling business
  호텔 숙박 숙소 hotel accommodation
  식사 식대 점심 meal lunch food dinner
  환불 반품 refund
  보증 무상 워런티 warranty guarantee
  수리 수선 정비 repair fix mend
  교체 교환 replace replacement change
  고장 오류 결함 불량 에러 문제 fault defect error problem complaint
  파손 깨지 훼손 damage bent
  분실 lose loss
  배송 배달 운송 택배 출고 도착 delivery deliver shipping shipment courier arrive
  가격 판매가 소비자가 단가 비용 요금 금액 price cost charge fee premium
  할인 깎아 세일 discount reduction
  예산 자금 경비 지출 budget spend spending expense
  결제 납부 지급 입금 송금 내야 payment payable invoice
  청구서 세금계산서 영수증 invoice receipt bill
  주차 차량 자동차 차 parking car vehicle
  비밀번호 암호 패스워드 password
  와이파이 무선 인터넷 wifi wireless internet
  회의 미팅 모임 meeting
  결정 의결 가결 승인 합의 decide decision approve approval agree
  출시 발매 판매 launch release sale
  연기 밀렸 지연 delay late postpone
  매출 판매 revenue sales sell sold
  이익 수익 흑자 profit earnings
  목표 계획 target goal plan
  위험 리스크 risk danger threat
  보관 저장 유지 store retention retain
  삭제 지워 delete remove erase discard
  직원 사원 임직원 근로자 employee staff worker
  대표 사장 이사장 ceo president director
  고객 손님 소비자 방문객 customer client guest visitor
  교육 연수 강의 training course
  청소 세척 cleaning clean wash rinse rid
  누수 leak leakage
  전화 연락 문의 phone telephone call contact
  메일 이메일 전자우편 email mail write
  주소 위치 소재지 address location
  결혼 혼인 wedding marriage
  출산 육아 낳으 birth parent parental maternity paternity father mother baby
  사망 장례 부고 death funeral bereavement
  광고 홍보 마케팅 advertising advert marketing ad
  보험 보장 insurance insured policy
  영국 uk british
  노트북 컴퓨터 laptop computer
  트럭 화물차 lorry truck
  무료 공짜 무상 free
  매월 매달 다달이 월별 monthly month
  매년 해마다 연간 yearly annual annually year
  배우자 아내 남편 부인 spouse wife husband partner
  자녀 아이 아들 딸 child children son daughter
  제품 물건 물품 상품 product goods item
  담당 책임자 담당자 charge responsible
  신청 요청 접수 request apply claim
  창고 물류센터 보관소 warehouse depot
  회사 업체 기업 company business firm
  이사 이전 move moving relocation
  크기 치수 너비 dimension
  무게 중량 weight
  색상 색깔 색 colour color
  온도 temperature warm hot
  재고 수량 stock remaining
  출근 근무 업무시간
  법률 준거법 관할 law legal govern
  비밀 기밀 누설 confidential secret
  사고 화재 홍수 침수 accident fire
  도난 절도 theft stolen burglary
`
  .trim()
  .split('\n')
  .map((line) => line.trim().split(' '));

export function synonymsOf(word: string): string[] {
  const others = groups.filter((group) => group.some((known) => isForm(word, known))).flat();
  // One syllable is part of too many words to look for.
  return [...new Set(others)].filter((other) => other.length > 1);
}

function isForm(word: string, known: string): boolean {
  if (!isHangul(word)) return stemmer(word) === stemmer(known);
  return known.length > 1
    ? word.startsWith(known)
    : /^.[를은는이가에로]?$/.test(word) && word.startsWith(known);
}
