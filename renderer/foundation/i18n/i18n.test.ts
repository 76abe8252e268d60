import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Language } from './i18n';

afterEach(() => vi.unstubAllGlobals());
beforeEach(() => vi.resetModules());

/** A page that was loaded in one language, with a host that now answers another. */
async function loadPage({ initial, host = initial }: { initial?: unknown; host?: unknown }) {
  const page = { lang: '', translate: true, reload: vi.fn(), push: (_language: unknown) => {} };
  vi.stubGlobal('vdInitialLanguage', initial);
  vi.stubGlobal('document', { documentElement: page, title: '设置' });
  vi.stubGlobal('location', page);
  vi.stubGlobal('vdBridge', {
    ipc: {
      on: (_channel: string, listener: typeof page.push) => {
        page.push = listener;
      },
      invoke: async () => host,
    },
  });
  return { page, ...(await import('./i18n')) };
}

for (const { initial, language } of [
  { initial: 'en-US', language: 'en-US' },
  { initial: 'en', language: 'zh-CN' },
  { initial: '', language: 'zh-CN' },
  { initial: undefined, language: 'zh-CN' },
]) {
  test(`a page loaded with the language ${JSON.stringify(initial)} shows ${language} at once`, async () => {
    const { page, currentLanguage, translate } = await loadPage({ initial });
    expect(currentLanguage()).toBe(language);
    expect(page.lang).toBe(language);
    expect([document.title, translate('全选')]).toEqual(
      language === 'en-US' ? ['Settings', 'Select All'] : ['设置', '全选'],
    );
  });
}

test('texts take their values as they are, in the order of each language', async () => {
  const awkward = { source: '$t(全选) {{action}} $&', action: '<b>&' };
  const chinese = await loadPage({ initial: 'zh-CN' });
  expect(chinese.translate('{{source}}{{action}}', awkward)).toBe('$t(全选) {{action}} $&<b>&');
  expect(chinese.translate('星期日(简)')).toBe('日');

  vi.resetModules();
  const english = await loadPage({ initial: 'en-US' });
  expect(english.translate('{{source}}{{action}}', awkward)).toBe('<b>& from $t(全选) {{action}} $&');
  expect(english.translate('{{fileCount}} 个文件', { fileCount: 1 })).toBe('1 file(s)');
  expect(english.translate('已收藏 {{count}} 项', { count: 2 })).toBe('Added 2 item(s) to favorites');
  const days = (count: number) => english.translate('{{days}} 天', { days: count });
  expect([1, 2, 21].map(days)).toEqual(['1 day', '2 days', '21 days']);
  expect(english.translate(' 开发版')).toBe(' Dev');
});

test('a text that is known only at run time is looked up too, and otherwise stays itself', async () => {
  const { translateRuntimeText } = await loadPage({ initial: 'en-US' });
  expect(translateRuntimeText('全选')).toBe('Select All');
  for (const text of ['constructor', 'a.b: c', '{{lng}} $t(全选).txt', '']) {
    expect(translateRuntimeText(text)).toBe(text);
  }
});

test('the page takes over a newer language that the host answers, without a reload', async () => {
  const { page, currentLanguage, translate } = await loadPage({ initial: 'zh-CN', host: 'en-US' });
  await expect.poll(() => currentLanguage()).toBe('en-US');
  expect(translate('全选')).toBe('Select All');
  expect(page.lang).toBe('en-US');
  expect(page.reload).not.toHaveBeenCalled();
});

test('only a push of the other language reloads the page, and only one that speaks both', async () => {
  const { page } = await loadPage({ initial: 'zh-CN' });
  for (const ignored of ['zh-CN' satisfies Language, '', undefined, 1]) page.push(ignored);
  page.translate = false;
  page.push('en-US');
  expect(page.reload).not.toHaveBeenCalled();
  page.translate = true;
  page.push('en-US');
  expect(page.reload).toHaveBeenCalledOnce();
});

test('a page ends its work before the other language reloads it, but never waits for ever', async () => {
  vi.useFakeTimers();
  const { page, setWorkBeforeReload } = await loadPage({ initial: 'zh-CN' });
  setWorkBeforeReload(() => new Promise(() => {}));
  page.push('en-US');
  await vi.advanceTimersByTimeAsync(2900);
  expect(page.reload).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  expect(page.reload).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
