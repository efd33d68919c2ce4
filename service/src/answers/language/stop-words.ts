/** Words that ask, or hold a question together, and say nothing about what is asked for. */
export function isStopWord(word: string): boolean {
  return english.has(word) || korean.test(word);
}

const english = new Set(
  `a about after again all already also am an and any anybody anyone are as at back be been before being between both
  but by can compare could did do document documents does doing done during each either else ever every fast file
  files for from get gets getting give go goes going got had happen happened happens has have having he her here him
  his how i if in into is it its just know let like long many may me mean might more most much must my need needs no
  not now of off often on once one only or other our out over own per please put said same say says she should show so
  some something soon still such take tell than that the their them then there these they thing things this those
  three to too two under until up us use very want was we were what when where which who whom whose why will with
  without would wrong you your`.split(/\s+/),
);

/** These whatever ending follows, and single syllables that are no nouns. */
const korean = new RegExp(
  `^(${[
    '얼마|언제|누가|누구|어디|어느|무엇|무슨|뭐|뭘|어떤|어떻|왜|며칠|몇|자주|가능|괜찮',
    '알려|말해|설명해|궁금|찾아|비교|요약|같이|함께|우리|내가|제가|그리고|문서|자료|파일',
    '해야|한다|했|하[나는면고려기지]|되[나는면지어고]|돼[요나지]|됐|없[나는어을이습]|받[아나는고은으을]|걸려|걸리|주[나지세]',
    '[줘내좀수때것거건게등잘안더한할해돼된될그저은는이가을를의에로도만와과요야]$|중에?$',
  ].join('|')})`,
);
