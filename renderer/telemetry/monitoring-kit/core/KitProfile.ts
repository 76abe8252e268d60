import type { Fields } from '../../../../common/isRecord';
import type { ReportHead, ReportRecord } from '../../../../common/telemetry/reportBody';
import type { BlankScreenOptions } from '../plugins/blankScreen';
import type { MostSeen } from '../plugins/blankScreen/mostSeen';
import type { SessionSource } from '../plugins/session/sessionSources';
import type { Kit } from './Kit';
import type { KitConfig } from './KitConfig';
import type { TimingFields } from './timing';

/** Lets records pass, or keeps them for a while. */
export interface Gate {
  pass(records: Waiting[]): Waiting[];
  stop(): void;
}

/** A record on its way. */
export interface Waiting {
  record: ReportRecord;
  /** What was common to all records when it was made: it may be another user's by now. */
  owner: Fields;
}

/** In what the kinds of collectors differ. The kit gathers facts, and this says how they are written. */
export interface KitProfile {
  v: string;
  name: string;
  defaults: KitConfig;
  target(config: KitConfig): ReportHead['target'];
  reportAddress(config: KitConfig): string;
  /** Of the server's times, in milliseconds. */
  timeUnit: number;
  /** Plugins whose records always pass. */
  unsampled: readonly string[];
  /** Where the device's identifier is kept. */
  deviceKey: string;
  givenDevice(config: KitConfig): unknown;
  /** Added to every record. */
  additions(config: KitConfig): Fields;
  /** A record that somebody reports by hand, with the fields that are its own. */
  customRecord(given: Fields): Fields;
  logLevel(env: string): number;
  logLine(level: string, text: string): string;
  /** Lines wait until one knows whether the user is to see them. */
  showsLogTo: 'whitelisted' | 'all';
  /** Fields that only these collectors know. */
  extras: ReadonlySet<string>;
  /** A file that didn't load has a text of its own, beside the message. */
  namesFailedFiles: boolean;
  /** Live films are fetched as if nobody watched. */
  leavesFilmsAlone: boolean;
  /** A plugin that can't start is a failure of the kit, and told. */
  tellsFailedStarts: boolean;
  /** Told of the client's own pages alone. */
  processType?: string;
  /** Each route is a trace, which all reports name. */
  tracesRoutes: boolean;
  session: {
    /** Who may have a session for this page, the first of them first. */
    sources: readonly SessionSource[];
    openingDelay: number;
    /** An action has two records. Otherwise one tells how long it took. */
    tellsActionStart: boolean;
    /** A click ends what the last one has set off. */
    restartsActions: boolean;
  };
  performance: {
    phase(start: number, end: number): number;
    /** Within what is believed. */
    bound(value: number, most: number, fallback?: number): number;
    tellsFirstPaint: boolean;
  };
  blankScreen: {
    mostSeen(stacks: readonly Element[][], options: BlankScreenOptions): MostSeen | undefined;
    /** The errors that may have caused it. */
    linkTo(errors: readonly ReportRecord[]): Fields;
    /** The first of a page is told apart, and how long the look took. */
    marksPages: boolean;
  };
  /** Stands for what could not be measured. */
  missing: number;
  timing(entry: PerformanceResourceTiming): TimingFields;
  /** How often a note tells which rates are in force. */
  rateNotes: number;
  gates: readonly ((kit: Kit, resume: (records: Waiting[]) => void) => Gate)[];
}
