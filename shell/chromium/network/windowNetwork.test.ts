import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { TestBrowser } from '../../../e2e/testBrowser';
import type { Session } from '../protocol';
import { WindowNetwork } from './windowNetwork';

test('a watcher hears of frames of other sites, of each redirect and of the cookies, and of no picture', async () => {
  const server = createServer((request, response) => {
    const port = (server.address() as AddressInfo).port;
    const pages: Record<string, string> = {
      '/': `<img src="/picture"><iframe src="http://two.localhost:${port}/frame"></iframe>`,
      '/frame': `<script>location = '/start'</script>`,
    };
    response.setHeader('content-type', 'text/html');
    if (request.url === '/picture') response.setHeader('set-cookie', 'd=4');
    if (request.url === '/start')
      response.writeHead(302, { location: `http://three.localhost:${port}/end`, 'set-cookie': 'a=1' });
    if (request.url === '/end') response.setHeader('set-cookie', ['b=2; Path=/', 'c=3']);
    response.end(pages[request.url ?? ''] ?? '');
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const browser = await TestBrowser.start();
  onTestFinished(async () => {
    await browser.close();
    server.close();
  });

  const network = new WindowNetwork();
  const requests: string[] = [];
  const cookies: Record<string, string[]> = {};
  const nameOf = (url: string) => new URL(url).pathname;
  network.watch({
    onRequest: url => requests.push(nameOf(url)),
    onResponse(url, setCookies) {
      cookies[nameOf(url)] = setCookies;
    },
  });
  const prepare = async (session: Session): Promise<void> => {
    session.on<{ sessionId: string }>('Target.attachedToTarget', ({ sessionId }) =>
      prepare(browser.protocol.session(sessionId)),
    );
    const autoAttach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    await Promise.all([
      network.attach(session),
      session.send('Target.setAutoAttach', autoAttach),
      session.send('Runtime.runIfWaitingForDebugger'),
    ]);
  };
  await browser.openPage(`http://one.localhost:${(server.address() as AddressInfo).port}/`, prepare);

  await expect
    .poll(() => cookies)
    .toEqual({ '/': [], '/frame': [], '/start': ['a=1'], '/end': ['b=2; Path=/', 'c=3'] });
  expect(requests).toEqual(['/', '/frame', '/start', '/end']);
});
