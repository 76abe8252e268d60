import { translateRuntimeText } from '../../foundation/i18n/i18n';
import { serverTexts } from '../../foundation/i18n/serverTexts';
import { transferTexts } from '../../foundation/i18n/texts/transfer';
import { uiTexts } from '../../foundation/i18n/uiTexts';

/** The parts of a text that are texts themselves. Names and the like stay. */
const texts = ['reason', 'message'];
const keys = new Map(
  Object.entries({ ...serverTexts, ...uiTexts }).flatMap(([key, english]) => [
    [key, key],
    [english, key],
  ]),
);
const templates = Object.entries(transferTexts)
  .filter(([key]) => key.includes('{{'))
  .map(([key, english]) => ({ key, forms: [patternOf(key), patternOf(english)] }));

/** What a task was kept with, perhaps in the language of that time. Names and the service's own words stay. */
export function inPresentLanguage(text: string): string {
  const key = keys.get(text);
  if (key) return translateRuntimeText(key);
  for (const { key, forms } of templates) {
    const values = forms.map(form => form.exec(text)?.groups).find(Boolean);
    if (!values) continue;
    const parts = Object.entries(values).map(([name, value]) => [
      name,
      texts.includes(name) ? inPresentLanguage(value) : value,
    ]);
    return translateRuntimeText(key, Object.fromEntries(parts));
  }
  return text;
}

function patternOf(text: string): RegExp {
  const plain = text.replace(/[$()*+.?[\\\]^|]/g, '\\$&');
  return new RegExp(`^${plain.replace(/{{(\w+)}}/g, '(?<$1>.+)')}$`, 's');
}
