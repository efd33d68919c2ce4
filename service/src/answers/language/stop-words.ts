/** Words that ask, or hold a question together, and say nothing about what is asked for. */
export function isStopWord(word: string): boolean {
  return english.has(word) || korean.test(word);
}

const english = new Set(
  `a about actually after again all allow allowed already also always am an and any anybody anyone anything are
  as at away back be because been before being best between both but by can cannot come comes coming compare
  could d day did do document documents does doing don done during each either else ever every everyone
  exactly expect far fast few file files for from get gets getting give go goes going gone gonna got gotta
  guy guys had happen happened happens has have having he hello help her here hey hi him his how i if im in
  into is isn it its just kind know let like ll long lot m many may maybe me mean might mine more most much
  must my myself need needs no not now of off often ok okay old on once one only onto or other our ours out
  over own per please possible put quick quickly quite re really run running runs s said same say says see
  shall she should show so some somebody someone something soon still stuff such t take taken takes taking
  tell than thanks that the their them themselves then there these they thing things think this those three
  through time times to today too try two under until up us use used ve very wanna want wants was way we
  well went were what whats when whens where wheres which while who whom whos whose why will with without
  won wont would wrong yet you your`.split(/\s+/),
);

/** These whatever ending follows, single syllables that are no nouns, and letters that laugh or cry. */
const korean = new RegExp(
  `^(${[
    '얼마|언제|누가|누구|어[디딨딧]|어느|무엇|무슨|뭐|뭘|뭔|어떤|어떻|왜|며칠|몇|자주|가능|괜찮',
    '알려|말해|설명해|궁금|찾아|비교|요약|같이|함께|각각|우리|내가|제가|저희|그리고|그런데|근데|문서|자료|파일',
    '그렇|그럼$|그러면$|이렇|저렇|거[야지예죠]|건[가지]|[내네니]꺼|제일|가장|많|조금|아주|너무|정말|진짜|혹시|그냥|다시',
    '이거|그거|그중|이중에|이것|그것|여기|거기|지금|오늘|방법|경우|정도|해당|관련',
    '해야|한다|했|하[나는면고려기지]|되[나는면지어고]|돼[요나지]|됐|있|없[어나는을이습]|받[아나는고은으을]|걸려|걸리|주[나지세]',
    '이야$|다$|말고|같[은이]|중간|가[야면]|가려[면고]|싶[어은]|나요|인가|인지',
    '[줘내좀수때것거건게등잘안더한할해돼된될그저은는이가을를의에로도만와과요야번명시분월일년당]$|중(에서?)?$',
    '[\\u1100-\\u11ff]+$',
  ].join('|')})`,
);
