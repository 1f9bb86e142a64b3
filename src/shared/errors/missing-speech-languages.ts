import type { SpeechLanguage } from '../languages'

/** Who speaks a language that the service doesn't understand reads it in that one: they may know no other. */
export const MISSING_SPEECH_LANGUAGES: ReadonlyMap<unknown, string> = new Map(
  Object.entries({
    zh: '这台电脑还听不懂中文，README 说明如何添加',
    yue: '呢部電腦仲未聽得明粵語，README 有講點樣加',
    ja: 'このパソコンはまだ日本語を聞き取れません。追加の方法は README にあります',
    ko: '이 컴퓨터는 아직 한국어를 알아듣지 못합니다. 추가 방법은 README에 있습니다',
    id: 'Komputer ini belum memahami bahasa Indonesia. README menjelaskan cara menambahkannya',
    es: 'Este equipo aún no entiende español. El README explica cómo añadirlo',
    pt: 'Este computador ainda não entende português. O README explica como adicioná-lo',
    de: 'Dieser Computer versteht noch kein Deutsch. Im README steht, wie es dazukommt',
    fr: 'Cet ordinateur ne comprend pas encore le français. Le README explique comment l’ajouter',
    fil: 'Hindi pa naiintindihan ng computer na ito ang Filipino. Nasa README kung paano ito idagdag',
    ms: 'Komputer ini belum memahami bahasa Melayu. README menerangkan cara menambahkannya',
    th: 'คอมพิวเตอร์เครื่องนี้ยังไม่เข้าใจภาษาไทย ดูวิธีเพิ่มได้ใน README',
    ar: 'هذا الحاسوب لا يفهم العربية بعد. يشرح ملف README كيفية إضافتها',
    it: 'Questo computer non capisce ancora l’italiano. Il README spiega come aggiungerlo',
    bn: 'এই কম্পিউটার এখনও বাংলা বোঝে না। কীভাবে যোগ করবেন তা README-তে আছে',
    el: 'Αυτός ο υπολογιστής δεν καταλαβαίνει ακόμη ελληνικά. Το README εξηγεί πώς να τα προσθέσετε',
    nl: 'Deze computer verstaat nog geen Nederlands. In de README staat hoe je het toevoegt',
    ru: 'Этот компьютер ещё не понимает русский язык. В README написано, как его добавить',
    tr: 'Bu bilgisayar henüz Türkçe anlamıyor. README nasıl ekleneceğini anlatıyor',
    vi: 'Máy tính này chưa hiểu tiếng Việt. README hướng dẫn cách thêm',
    pl: 'Ten komputer nie rozumie jeszcze polskiego. README wyjaśnia, jak go dodać',
    ro: 'Acest computer nu înțelege încă limba română. README explică cum se adaugă',
    ne: 'यो कम्प्युटरले अहिलेसम्म नेपाली बुझ्दैन। कसरी थप्ने README मा छ',
    uk: 'Цей комп’ютер ще не розуміє української. У README написано, як її додати',
  } satisfies Record<Exclude<SpeechLanguage, 'auto' | 'en'>, string>),
)
