import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Frame } from 'playwright-core';
import '../../bridge/page/globals';
import type { Channel } from '../../bridge/channel';
import { channels } from '../../bridge/channels';
import type { TransferTaskSnapshot } from '../../common/transferTask';
import { invoke } from '../../e2e/bridge';
import { until } from '../../e2e/client';
import type { ApiClient, RestCall } from '../../renderer/foundation/request/ApiClient';
import { createRequestService } from '../../renderer/foundation/request/RequestService';

/** The main page of a client that runs already. */
export class RunningClient {
  /** The service, asked as the page asks it. */
  readonly service = createRequestService({
    apiClient: { request: (call: RestCall) => this.send(call) } as ApiClient,
    getUid: async () => (await this.ask(channels.auth.getCredential))?.uid,
  });

  private constructor(private readonly page: Frame) {}

  static async connect(port: string): Promise<RunningClient> {
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => {
      throw new Error(`No client answers on port ${port}. Start one with --remote-debugging-port=${port}`);
    });
    browser.on('disconnected', () => {
      console.error('The client has ended.');
      process.exit(1);
    });
    // A busy machine needs a moment until it tells of the frames in the window.
    const findPage = () =>
      browser
        .contexts()
        .flatMap(context => context.pages().flatMap(page => page.frames()))
        .find(frame => frame.url().includes('/renderer/index.html'));
    const page = await until(findPage, 5000).catch(() => {
      throw new Error('The client has no main page. Sign in first.');
    });
    return new RunningClient(page);
  }

  ask<Args extends unknown[], Answer>(
    channel: Channel<'request', Args, Answer>,
    ...args: Args
  ): Promise<Answer> {
    return invoke(this.page, channel, ...args);
  }

  /** Hears how the page's transfers stand, until the program ends. */
  async follow(hear: (snapshot: TransferTaskSnapshot) => void): Promise<void> {
    const news = await this.page.evaluateHandle(name => {
      const snapshots: TransferTaskSnapshot[] = [];
      vdBridge.ipc.on(name as typeof channels.transfer.progressBatch, batch => {
        snapshots.push(...batch);
      });
      return snapshots;
    }, channels.transfer.progressBatch as string);
    const look = async () => {
      for (;;) {
        for (const snapshot of await news.evaluate(snapshots => snapshots.splice(0))) hear(snapshot);
        await wait(50);
      }
    };
    look().catch(() => {}); // the client has ended
  }

  private async send({ url, method, body }: RestCall) {
    const site = await this.page.evaluate(() => vdBuild.siteAddress);
    const answer = await this.ask(channels.network.request, {
      url: site + url,
      method,
      body,
      headers: { 'Content-Type': 'application/json' },
    });
    return { data: answer.body, status: answer.status, headers: answer.headers };
  }
}
