// Shows the pages of a PDF, the first one as soon as it is there.
import {
  GlobalWorkerOptions,
  getDocument,
  PasswordResponses,
  PDFDataRangeTransport,
} from '/pdfjs/build/pdf.min.mjs';
import { EventBus, PDFLinkService, PDFViewer } from '/pdfjs/web/pdf_viewer.mjs';

const english = {
  '正在打开…': 'Opening…',
  请输入文档密码: 'Enter the password of the document',
  '密码有误，请重新输入': 'Incorrect password. Please enter it again.',
  确定: 'OK',
  无法打开此文档: 'This document cannot be opened',
};
const say = text => (document.documentElement.lang === 'en' ? english[text] : text);

const container = document.getElementById('pages');
const notice = document.getElementById('notice');
const { file } = document.body.dataset;

GlobalWorkerOptions.workerSrc = '/pdfjs/build/pdf.worker.min.mjs';
notice.textContent = say('正在打开…');

const eventBus = new EventBus();
const linkService = new PDFLinkService({ eventBus, externalLinkTarget: 2 });
const viewer = new PDFViewer({ container, eventBus, linkService });
linkService.setViewer(viewer);
const fit = () => {
  viewer.currentScaleValue = 'auto';
};
addEventListener('resize', fit);
eventBus.on('pagesinit', () => {
  fit();
  notice.replaceChildren();
  container.focus();
});

/** Asks for a part again while the line is broken: after one that failed, all pages to come would stay empty. */
class Parts extends PDFDataRangeTransport {
  async requestDataRange(begin, end) {
    const answer = await fetchPart(begin, end).catch(() => {});
    const content = await answer?.arrayBuffer().catch(() => {});
    if (!content || answer.status >= 500) setTimeout(() => this.requestDataRange(begin, end), 1000);
    else if (answer.ok) this.onDataRange(begin, new Uint8Array(content));
    else notice.textContent = new TextDecoder().decode(content);
  }
}

const fetchPart = (begin, end) => fetch(file, { headers: { range: `bytes=${begin}-${end - 1}` } });

try {
  const answer = await fetchPart(0, 2 ** 16);
  if (answer.ok) await show(new Uint8Array(await answer.arrayBuffer()), answer.headers.get('content-range'));
  // The service says why, but for an empty file.
  else notice.textContent = (await answer.text()) || say('无法打开此文档');
} catch {
  notice.textContent = say('无法打开此文档');
}

async function show(beginning, range) {
  const size = Number(range?.split('/')[1] ?? beginning.length);
  const loading = getDocument({
    range: new Parts(size, beginning),
    cMapUrl: '/pdfjs/cmaps/',
    standardFontDataUrl: '/pdfjs/standard_fonts/',
    wasmUrl: '/pdfjs/wasm/',
    iccUrl: '/pdfjs/iccs/',
    // Of a long document only what is looked at.
    disableStream: true,
    disableAutoFetch: true,
  });
  // A frame may ask nothing by itself.
  loading.onPassword = (unlock, reason) =>
    askPassword(reason === PasswordResponses.INCORRECT_PASSWORD, unlock);
  const pdf = await loading.promise;
  viewer.setDocument(pdf);
  linkService.setDocument(pdf);
}

// The address lives as long as it is used, and a page may be read for long.
setInterval(() => fetch(file, { method: 'HEAD' }).catch(() => {}), 5 * 60_000);

/** The client's frame lets nothing be submitted, so this is no form. */
function askPassword(isWrong, unlock) {
  const box = Object.assign(document.createElement('div'), { className: 'password' });
  const label = document.createElement('label');
  label.textContent = say(isWrong ? '密码有误，请重新输入' : '请输入文档密码');
  label.htmlFor = 'password';
  const input = Object.assign(document.createElement('input'), { id: 'password', type: 'password' });
  const button = document.createElement('button');
  button.textContent = say('确定');
  button.addEventListener('click', () => unlock(input.value));
  input.addEventListener('keydown', ({ key }) => key === 'Enter' && unlock(input.value));
  box.append(label, input, button);
  notice.replaceChildren(box);
  input.focus();
}
