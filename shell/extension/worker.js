// Does for the host what the debugging protocol can't. The host calls `desktop` over the debugging pipe; `tellHost`
// is its binding, there before anything is asked.

const running = new Map();
const logins = new Map();
const pieceSize = 256 * 1024;

globalThis.desktop = {
  sendRequest(request) {
    return exchange(request, async response => {
      if (request.onlyHead) void response.body?.cancel();
      return {
        status: response.status,
        headers: Object.fromEntries(response.headers),
        body: await pack(request.onlyHead ? '' : await bodyOf(response, request.mostBytes)),
      };
    });
  },

  /** Of the body only its length is told, piece by piece. */
  countRequest(request) {
    const tell = value => tellHost(JSON.stringify({ name: 'counted', value: { id: request.id, ...value } }));
    return exchange(request, async ({ status, headers, body }) => {
      tell({ head: { status, headers: Object.fromEntries(headers) } });
      if (!body) return;
      const reader = body.getReader({ mode: 'byob' });
      // The same for each piece: the system takes longer to give new memory than a fast line to fill it.
      let room = new ArrayBuffer(pieceSize);
      let bytes = 0;
      let told = 0;
      for (;;) {
        const { done, value } = await reader.read(new Uint8Array(room));
        if (done) break;
        room = value.buffer;
        bytes += value.length;
        if (performance.now() < told + 20) continue;
        tell({ bytes });
        told = performance.now();
        bytes = 0;
      }
      if (bytes) tell({ bytes });
    });
  },

  abortRequest(id) {
    running.get(id)?.abort();
  },

  async readClipboard() {
    return (await askClipboard({})).text;
  },

  async writeClipboard(text) {
    await askClipboard({ text });
  },

  /** A picture as the tray wants it: four bytes a pixel, the opacity first. */
  async readPicture(png) {
    const picture = await createImageBitmap(new Blob([Uint8Array.fromBase64(png)]));
    const { width, height } = picture;
    const canvas = new OffscreenCanvas(width, height).getContext('2d');
    canvas.drawImage(picture, 0, 0);
    const { data } = canvas.getImageData(0, 0, width, height);
    for (let at = 0; at < data.length; at += 4) data.set([data[at + 3], ...data.subarray(at, at + 3)], at);
    return { width, height, pixels: new Uint8Array(data.buffer).toBase64() };
  },

  cookiesFor(url) {
    return chrome.cookies.getAll({ url });
  },

  /** One that the browser refuses leaves the others alone. */
  async setCookies(cookies) {
    await Promise.allSettled(cookies.map(cookie => chrome.cookies.set(cookie)));
  },

  setProxy(value) {
    return chrome.proxy.settings.set({ value });
  },

  answerLogin(requestId, authCredentials) {
    logins.get(requestId)?.(authCredentials ? { authCredentials } : { cancel: true });
  },
};

async function exchange({ id, url, method, headers, credentials, body }, take) {
  const abort = new AbortController();
  running.set(id, abort);
  try {
    const response = await fetch(url, {
      method,
      // The host knows the request by this header when it passes, and takes it off.
      headers: { ...headers, 'x-host-request': String(id) },
      body: body === null ? undefined : Uint8Array.fromBase64(body),
      credentials,
      cache: 'no-store',
      signal: abort.signal,
    });
    return await take(response);
  } finally {
    running.delete(id);
  }
}

async function bodyOf(response, mostBytes) {
  if (mostBytes === undefined || !response.body) return response.arrayBuffer();
  const pieces = [];
  let missing = mostBytes;
  for await (const piece of response.body) {
    pieces.push(piece);
    missing -= piece.length;
    if (missing <= 0) break;
  }
  return new Blob(pieces).slice(0, mostBytes);
}

/** The debugging pipe takes a hundred times longer for a text than a socket does, so it gets short ones. */
async function pack(bytes) {
  const packed = new Response(bytes).body.pipeThrough(new CompressionStream('gzip'));
  return new Uint8Array(await new Response(packed).arrayBuffer()).toBase64();
}

let clipboard;

async function askClipboard(question) {
  clipboard ??= chrome.offscreen.createDocument({
    url: 'clipboard.html',
    reasons: ['CLIPBOARD'],
    justification: 'Text goes to and comes from the clipboard',
  });
  await clipboard;
  const answer = await chrome.runtime.sendMessage(question);
  if (!answer.isDone) throw new Error('The clipboard is out of reach');
  return answer;
}

chrome.webRequest.onAuthRequired.addListener(
  ({ requestId, isProxy, challenger }, answer) => {
    if (!isProxy) return answer({});
    // Asked again for the same request, the proxy has refused the login.
    if (logins.has(requestId)) return answer({ cancel: true });
    logins.set(requestId, answer);
    tellHost(JSON.stringify({ name: 'proxyLogin', value: { requestId, ...challenger } }));
  },
  { urls: ['<all_urls>'] },
  ['asyncBlocking'],
);

chrome.cookies.onChanged.addListener(() => tellHost(JSON.stringify({ name: 'cookies' })));

// Workers get no event when the network comes or goes.
let online = navigator.onLine;
setInterval(() => {
  if (navigator.onLine === online) return;
  online = navigator.onLine;
  tellHost(JSON.stringify({ name: 'online', value: online }));
}, 1000);

// The browser's own zoom would enlarge the frame of the window too, and lay a bar over it.
const refuseZoom = ({ id }) => chrome.tabs.setZoomSettings(id, { mode: 'disabled' });
chrome.tabs.onUpdated.addListener((_id, { status }, tab) => status && refuseZoom(tab));
// The first window may be older than this worker.
chrome.tabs.query({}).then(tabs => tabs.forEach(refuseZoom));
