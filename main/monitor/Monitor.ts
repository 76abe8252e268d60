import { type Fields, isRecord } from '../../common/isRecord';
import type { HostEventName } from '../../common/telemetry/hostEvents';
import type { Reporter } from '../../common/telemetry/reporter';
import type { TransferPerfReport } from '../../common/transferPerf';
import { createMainLogger } from '../log/logger';
import { flattenPerfSummary, TransferPerfWindow } from './TransferPerfWindow';

type Direction = TransferPerfReport['direction'];
type Sender = Pick<Reporter, 'error' | 'reportEvent' | 'setConfig'>;

const log = createMainLogger('monitor');
const perfLog = createMainLogger('transfer-perf');

const windowMs = 10_050;
const mostReports = 200;
const mostEvents = 50;
const mostErrors = 20;

const lost = { uncaughtException: 'STARTUP_UNCAUGHT_EXCEPTION', unhandledRejection: 'STARTUP_PROMISE_ERROR' };

/** Reports failures of the host and the speed of transfers. What comes before there is a collector waits. */
export class Monitor {
  private readonly windows = {
    upload: new TransferPerfWindow('upload'),
    download: new TransferPerfWindow('download'),
  };
  private sender?: Sender;
  private uid?: string;
  private events: { name: HostEventName; fields: Record<string, string> }[] = [];
  private errors: string[] = [];
  private isCapturing = false;

  /** Such a failure costs what it broke off, and not the whole client. */
  installEarlyErrorCapture(): void {
    if (this.isCapturing) return;
    this.isCapturing = true;
    for (const [event, kind] of Object.entries(lost)) {
      process.on(event, (error: unknown) => this.takeError(textOf(error), kind));
    }
  }

  startMonitor(uid: string | undefined, connect: (uid: string) => Sender): void {
    if (this.sender) return;
    const sender = connect(uid ?? this.uid ?? '');
    this.sender = sender;
    for (const text of this.errors.splice(0)) sender.error(text);
    for (const { name, fields } of this.events.splice(0)) sender.reportEvent({ name, ...fields });
  }

  setMonitorUid(uid: string): void {
    if (this.sender) this.sender.setConfig({ uid });
    else this.uid = uid;
  }

  reportMonitorEvent(name: HostEventName, fields: Record<string, string>): void {
    if (this.sender) this.sender.reportEvent({ name, ...fields });
    else if (this.events.length < mostEvents) this.events.push({ name, fields });
  }

  recordTransferPerf(direction: Direction, name: string, milliseconds: number): void {
    this.add(direction, window => window.record(name, milliseconds));
  }

  countTransferPerf(direction: Direction, name: string, amount = 1): void {
    this.add(direction, window => window.count(name, amount));
  }

  addTransferPerfBytes(direction: Direction, bytes: number): void {
    this.add(direction, window => window.addBytes(bytes));
  }

  /** What a page has measured; it may be anything. */
  ingestTransferPerf(reports: unknown): void {
    for (const report of listOf(Array.isArray(reports) ? reports : [reports])) {
      const { direction, metrics, counts } = report;
      if (direction !== 'upload' && direction !== 'download') continue;
      for (const { name, ms } of listOf(metrics)) {
        if (typeof name === 'string' && typeof ms === 'number') this.recordTransferPerf(direction, name, ms);
      }
      for (const { name, value = 1 } of listOf(counts)) {
        if (typeof name === 'string' && typeof value === 'number') {
          this.countTransferPerf(direction, name, value);
        }
      }
    }
  }

  private takeError(text: string, earlyKind: string): void {
    if (this.sender) {
      log.error('nobody caught:', text);
      this.sender.error(text);
      return;
    }
    const early = `${earlyKind}: ${text}`;
    log.error('[early-error]', early);
    if (this.errors.length < mostErrors) this.errors.push(early);
  }

  private add(direction: Direction, work: (window: TransferPerfWindow) => void): void {
    const window = this.windows[direction];
    const wasEmpty = window.isEmpty;
    work(window);
    if (wasEmpty && !window.isEmpty) setTimeout(() => this.tell(direction), windowMs).unref();
  }

  private tell(direction: Direction): void {
    const summary = this.windows[direction].takeSummary();
    if (!summary) return;
    perfLog.info(summary.line);
    this.reportMonitorEvent(`${direction}_perf_window`, flattenPerfSummary(summary));
  }
}

/** The records of what should be a list of them. */
const listOf = (value: unknown): Fields[] =>
  Array.isArray(value) ? value.slice(0, mostReports).filter(isRecord) : [];

const textOf = (error: unknown): string =>
  error instanceof Error ? error.stack || `${error.name}: ${error.message}` : String(error);
