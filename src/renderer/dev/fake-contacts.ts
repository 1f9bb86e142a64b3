/**
 * Builds made-up contact names from short word lists, turning a running index into a name and
 * collecting the names in a set until enough of them differ.
 */
const CHINESE_SURNAMES = [...'王李张刘陈杨赵黄周吴徐孙胡朱高林何郭马罗梁宋郑谢韩唐冯于董萧']
const CHINESE_GIVEN_NAMES =
  '伟 芳 敏 静 磊 洋 勇 艳 杰 娟 子涵 雨桐 浩然 思远 嘉怡 梓轩 欣怡 晓明 志强 美玲'.split(' ')
const ENGLISH_GIVEN_NAMES = 'James Mary Robert Linda Michael Emma David Sarah Daniel Alice'.split(' ')
const ENGLISH_SURNAMES =
  'Smith Johnson Brown Taylor Miller Wilson Moore Clark Lewis Walker Young Hill Green'.split(' ')

/** Every fourth name is English. */
function fakeContactName(index: number): string {
  const pick = (names: string[], at: number) => names[at % names.length]!
  if (index % 4 === 3) return `${pick(ENGLISH_GIVEN_NAMES, index)} ${pick(ENGLISH_SURNAMES, index)}`
  // The given name advances after each pass through the 30 surnames: index 0 gives 王伟, index 30
  // gives 王芳.
  return (
    pick(CHINESE_SURNAMES, index) + pick(CHINESE_GIVEN_NAMES, Math.floor(index / CHINESE_SURNAMES.length))
  )
}

/** Returns `count` different names. */
export function generateFakeContactNames(count: number): string[] {
  const names = new Set<string>()
  // Repeats don't grow the set, so up to 8 × `count` indexes are tried before numbered names fill
  // the rest.
  for (let index = 0; names.size < count && index < 8 * count; index++) names.add(fakeContactName(index))
  while (names.size < count) names.add(`测试联系人 ${names.size + 1}`)
  return [...names]
}
