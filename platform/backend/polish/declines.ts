const REFUSAL =
  /^(?:(?:i['’]m|i am) (?:very |so )?sorry|sorry|i apologi[sz]e|unfortunately)?[,.]?\s*(?:but )?i(?:['’]m| am)? (?:can['’]?t|cannot|can not|won['’]t|unable to|not able to) (?:assist|help|comply|fulfil|do that|provide|create|write|translate|generate)|^(?:很?抱歉|对不起)?[，,。]?\s*(?:但)?我(?:不能|无法|没办法|没法)(?:协助|帮助|帮您|帮你|提供|完成|满足|回答|处理|翻译|生成)/i
/**
 * Matches a text in which the user apologises or declines something, in one of the languages that people
 * dictate in.
 */
const SAYS_SO_ITSELF =
  /sorry|apolog|can['’]?t|cannot|unable|won['’]t|declin|refus|reject|不能|无法|没办法|没法|抱歉|对不起|道歉|拒绝|婉拒|lo siento|no puedo|désol|ne peux|tut mir leid|leider|kann .*nicht|desculp|não posso|dispiace|non posso|извин|не могу|すみません|申し訳|できません|죄송|미안/i

/**
 * Whether the model has refused to write the text. If the source is itself a refusal, the answer is taken for
 * the text.
 */
export const declines = (answer: string, source: string) =>
  REFUSAL.test(answer) && !SAYS_SO_ITSELF.test(source)
