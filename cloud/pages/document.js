// Shows the pages of a PDF, the first one as soon as it is there.
import { GlobalWorkerOptions, getDocument, PasswordResponses } from '/pdfjs/build/pdf.min.mjs';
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

const loading = getDocument({
  url: file,
  cMapUrl: '/pdfjs/cmaps/',
  standardFontDataUrl: '/pdfjs/standard_fonts/',
  wasmUrl: '/pdfjs/wasm/',
  iccUrl: '/pdfjs/iccs/',
  // Of a long document only what is looked at.
  disableStream: true,
  disableAutoFetch: true,
});
// A frame may ask nothing by itself.
loading.onPassword = (unlock, reason) => askPassword(reason === PasswordResponses.INCORRECT_PASSWORD, unlock);

try {
  const pdf = await loading.promise;
  viewer.setDocument(pdf);
  linkService.setDocument(pdf);
} catch (error) {
  // Where the service has refused, it says why.
  notice.textContent = error.status ? await (await fetch(file)).text() : say('无法打开此文档');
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
