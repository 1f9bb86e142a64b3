/** Frequent words that other languages lack. "Am" is German too, "for" Portuguese and "have" Danish. */
const COMMON_WORDS = [
  'the|and|you|your|yours|are|they|them|their|she|his|our|it|its|this|these|those|that|there|here|what|when|where|which',
  'who|why|how|is|were|being|does|did|would|could|should|must|might|with|from|into|about|because|if|but|not|yes|please',
  'thanks|thank|hello|just|really|very|some|than|then|think|know|want|need|love|hope|guess|say|said|make|get|take|call',
  "meet|going|work|day|today|tomorrow|i'm|i'll|i've|i'd|don't|never|only|good|little|people|nothing|out|two|three|every",
  'other|always|now|many|first|after|something|before|again|great|much',
].join('|')
const COMMON = new RegExp(`(?<![\\p{L}\\p{N}])(?:${COMMON_WORDS})(?![\\p{L}\\p{N}])`, 'iu')

/** Elsewhere "i" is no person and "um" no filler: they are words of Polish, Italian, German and Portuguese. */
export const seemsEnglish = (text: string) => COMMON.test(text.replaceAll('’', "'"))
