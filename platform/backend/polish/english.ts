/** Frequent words that no other language has that people dictate in. */
const COMMON_WORDS = [
  'the|and|you|your|yours|are|they|them|their|he|she|his|we|our|us|it|its|this|these|those|that|there|here|what|when|where|which',
  'who|why|how|is|were|been|being|has|had|have|does|did|would|can|could|should|must|might|of|for|with|from|into|about|because|if',
  'but|not|yes|please|thanks|thank|hello|just|really|very|some|any|more|than|then|think|know|want|need|like|love|hope|guess|mean',
  "see|say|said|make|get|give|take|call|send|meet|going|work|day|today|tomorrow|i'm|i'll|i've|i'd|don't|am",
].join('|')
const COMMON = new RegExp(`(?<![\\p{L}\\p{N}])(?:${COMMON_WORDS})(?![\\p{L}\\p{N}])`, 'iu')

/** Elsewhere "i" is no person and "um" no filler: they are words of Polish, Italian, German and Portuguese. */
export const seemsEnglish = (text: string) => COMMON.test(text.replaceAll('’', "'"))
