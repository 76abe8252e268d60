import { createInstance } from 'i18next';
import { channels } from '../../../bridge/channels';
import type {} from '../../../bridge/page/globals';
import { giveUpAfter } from '../../../common/limit';
import { chineseTexts } from './chineseTexts';
import { type ServerText, serverTexts } from './serverTexts';
import { type UiText, uiTexts } from './uiTexts';

export const supportedLanguages = ['zh-CN', 'en-US'] as const;
export type Language = (typeof supportedLanguages)[number];

type TextValue = string | number;

type PlaceholderOf<Text extends string> = Text extends `${string}{{${infer Name}}}${infer Rest}`
  ? Name | PlaceholderOf<Rest>
  : never;

/** Asks for a value for each placeholder, and for nothing when there is none. */
type ValuesOf<Text extends UiText | ServerText> = Text extends unknown
  ? [PlaceholderOf<Text>] extends [never]
    ? []
    : [values: Record<PlaceholderOf<Text>, TextValue>]
  : never;

const isLanguage = (value: unknown): value is Language => supportedLanguages.includes(value as Language);

const catalogue = createInstance({
  lng: isLanguage(globalThis.vdInitialLanguage) ? globalThis.vdInitialLanguage : 'zh-CN',
  fallbackLng: 'zh-CN',
  load: 'currentOnly',
  resources: {
    'zh-CN': { translation: chineseTexts },
    'en-US': { translation: { ...serverTexts, ...uiTexts } },
  },
  initAsync: false,
  keySeparator: false,
  nsSeparator: false,
  interpolation: { escapeValue: false },
});
void catalogue.init();
// For "{{count, plural(one: file; other: files)}}".
catalogue.services.formatter!.add(
  'plural',
  (count, language, forms) => forms[new Intl.PluralRules(language).select(Number(count))],
);

/** Those without values, in the current language: each drawing of a screen asks for the same ones. */
const knownTexts = new Map<string, string>();
catalogue.on('languageChanged', () => knownTexts.clear());

/** The text in the current language. Ask when the text is shown: a page can change its language once. */
export function translate<Text extends UiText | ServerText>(text: Text, ...[values]: ValuesOf<Text>): string {
  if (values) return translateRuntimeText(text, values);
  const known = knownTexts.get(text) ?? translateRuntimeText(text);
  knownTexts.set(text, known);
  return known;
}

/** For texts that are known only at run time, such as tab titles; one without a translation stays as it is. */
export function translateRuntimeText(text: string, values: Record<string, TextValue> = {}): string {
  // In `replace` a "count" starts no plural search; without nesting a file name like "$t(设置)" stays itself.
  return catalogue.t(text, { replace: values, nest: false });
}

export const currentLanguage = () => catalogue.language as Language;

export function onLanguageChanged(listener: () => void): () => void {
  catalogue.on('languageChanged', listener);
  return () => catalogue.off('languageChanged', listener);
}

/** In milliseconds. */
const patience = 3000;
let endWork: (() => Promise<unknown>) | undefined;

/** What a page has to end before it is loaded anew in another language. It gets a moment for that. */
export function setWorkBeforeReload(end: () => Promise<unknown>): void {
  endWork = end;
}

async function followHostLanguage(): Promise<void> {
  const showLanguage = () => {
    document.documentElement.lang = currentLanguage();
    document.title = translateRuntimeText(document.title);
  };
  const { ipc } = globalThis.vdBridge;
  showLanguage();
  onLanguageChanged(showLanguage);
  ipc.on(channels.settings.languageChanged, async language => {
    if (!isLanguage(language) || language === currentLanguage()) return;
    // A page with translate="no" has its texts in one language, and would only lose what it shows.
    if (!document.documentElement.translate) return;
    if (endWork) {
      const isOver = endWork().catch(() => {});
      await Promise.race([isOver, new Promise<void>(resolve => giveUpAfter(patience, resolve))]);
    }
    void catalogue.changeLanguage(language);
    location.reload();
  });
  const language = await ipc.invoke(channels.settings.getLanguage);
  if (isLanguage(language) && language !== currentLanguage()) await catalogue.changeLanguage(language);
}

// A page without the bridge stays Chinese, and one that the host doesn't answer keeps what it was loaded with.
if (globalThis.vdBridge) followHostLanguage().catch(() => {});
