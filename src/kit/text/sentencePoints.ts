// Tells a point that ends a sentence from one that belongs to a number, an initial or an abbreviation. All languages
// share the tables, since many books state a wrong language or none, and quote others. In doubt the sentence goes on:
// a voice pauses at the point anyway, but one can hear that a sentence was cut in two.

/** Abbreviations that stand before a name or a noun. Each may also begin with a capital, or consist of them. */
const titles = `
  dr drs Ph mr mrs ms messrs prof rev revd st ste mt ft capt cpt lt sgt cpl vs viz cf approx
  Gen Col Maj Adm Cmdr Brig Gov Sen Rep Pres Supt Insp Hon Fr Msgr
  bzw vgl evtl ggf inkl exkl zzgl sog geb dt engl frz griech österr hr hrn frl Dipl Ing Hrsg Mio Mrd
  mme mmes mlle mlles MM Mgr Pr
  Sr Sra Sres Srs Sras Srta Dra Dres Dña Ud Uds Vd Vds Excmo Excma Exmo Exma Ilmo Ilma Sto Sta Gral Lic Arq Avda Profa EE
  sig sigg dott avv Rag Geom Mons Gent Egr Spett
  dhr mevr mw ds jhr bijv resp dvs frk
  mgr inż ul św ks np tzn tzw gen płk ppłk mjr kpt bp abp
  npr oz sv tj gdč
  Doç Av Sn Hz örn bkz Yrd
  Tn Ny Sdr Sdri Bpk Jl Jln Hj Ir Sdn
  TP Tp ThS TS GS PGS BS
  ул просп пл обл им см св ст гр тов проф акад доц ген кн напр тыс млн млрд
  डॉ प्रो पं मो`;

/** The same, of two words whose second alone is an ordinary word in some language, and the streets of German towns. */
const phrases =
  "et al|(?:[Dd]r|rer)\\. (?:med|phil|jur|rer|nat|hab)|dr hab|(?:par|[pt]\\.) ?ex|p\\. ?ej|(?:ad|per) es|m\\.in|\\p{L}+str";

/** Abbreviations that stand before a number. */
const counters = `
  no nos nr num núm vol vols ch chap sec fig figs art par pp vv ca env max min tel op
  Jan Feb Mar Apr Jun Jul Aug Sep Sept Oct Nov Dec janv févr juil déc
  abb abs bd kap tab ziff pág págs pag pagg cap av apr blz kl str rys rozdz godz št čl hlm hal
  стр рис табл гл разд`;

const lastWord = (words: string) => {
  const forms = words
    .trim()
    .split(/\s+/)
    .flatMap((word) => [word, word.charAt(0).toUpperCase() + word.slice(1), word.toUpperCase()]);
  return `(?<![\\p{L}\\p{M}])(?:${[...new Set(forms)].join("|")})$`;
};
const title = new RegExp(`${lastWord(titles)}|(?<!\\p{L})(?:${phrases})$`, "u");
const counter = new RegExp(lastWord(counters), "u");
/** Also a Roman one, and the "J.-C." after French years. */
const number = /^\s?(?:\p{N}|[IVXLC]+(?!\p{L})|J\.)/u;

/** An initial, or the last letter of "p.m." and "U.S.", but not that of "don't". Thai has points in abbreviations only. */
const initial =
  /(?<![\p{L}\p{M}\p{N}])(?:\p{Lu}|(?<!['’])[\p{Ll}\u05d0-\u05ea\u0620-\u064a\u0905-\u0939])$|[\u0e00-\u0e7f]$/u;

/** "1.2." before a heading or the item of a list. */
const label = /^\P{L}{0,2}(?:\p{L}-?)?[\d.]{1,12}$/u;

/** German, Hungarian and Turkish write "the 3." for "the third". */
const ordinal = /(?<![\p{L}\p{N}.,:])(?:\d{1,2}|[IVX]+)$/u;
const ordinalLanguage =
  /(?<![\p{L}'’])(?:und|der|das|dem|des|ist|im|vom|zum|zur|és|egy|az|ve|bir|bu)(?!\p{L})/iu;
const germanMonth = /^\s?(?:Jan|Feb|Mär|Apr|Mai|Jun|Jul|Aug|Sep|Okt|Nov|Dez)/;

/** Whether a sentence goes on after its point and the quotes that close there (`end`). The texts around are enough. */
export function goesOn(sentence: string, end: string, after: string, maxLength: number): boolean {
  if (/^(?:[,:-]|\p{Ll})/u.test(after)) return true;
  // Some texts have no capitals, so this may also be the next sentence.
  if (/^\s\p{Ll}/u.test(after) && sentence.length < maxLength) return true;
  if (end !== ".") return false;
  const before = sentence.slice(-20);
  if (/\p{N}$/u.test(before) && /^\p{N}/u.test(after)) return true;
  if (initial.test(before) || title.test(before) || (counter.test(before) && number.test(after))) return true;
  if (sentence.length < 16 && label.test(sentence)) return true;
  if (!ordinal.test(before) || !/^\s\p{Lu}/u.test(after)) return false;
  return germanMonth.test(after) || ordinalLanguage.test(`${sentence} ${after}`);
}
