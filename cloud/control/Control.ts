import type { UpdatePolicy } from '../../common/updatePolicy';
import type { RawAd } from '../../common/wire/ads';
import type { ActNotion } from '../../common/wire/harbelActClient';
import type { CollectionEntry } from '../../common/wire/harbelCollectorClient';
import { CallLimits } from './CallLimits';
import { Faults } from './Faults';
import type { MannerName } from './manners';
import { RefusedEntries } from './RefusedEntries';
import { RequestLog } from './RequestLog';
import type { SharedPace } from './SharedPace';
import { Underway } from './Underway';
import { WorkPace } from './WorkPace';

/** Switches of the remote client configuration, as its document names them. */
const firstClientConfig = {
  is_beta: false,
  survey_show: false,
  survey_url: '',
  feedback_show: false,
  feedback_url: '',
  dev_list: '',
};

/** What people are shown unasked. None by default: a dialog over the main window is in everybody's way. */
interface Promotions {
  ads: RawAd[];
  notion?: ActNotion;
}

interface CollectorSettings {
  whiteList: boolean;
  /** Of a kind of report, the part that clients send: 0 to 1. */
  sampleMap: Record<string, number>;
}

const firstCollectors: CollectorSettings = { whiteList: false, sampleMap: {} };

interface SentCode {
  time: number;
  uid: number;
  to: string;
  code: string;
}

/** What tests and people with `curl` change about a running cloud. It lasts until the cloud ends. */
export class Control {
  readonly faults = new Faults();
  /** How all answers are said, if not in our own way. */
  manner?: MannerName;
  readonly limits = new CallLimits();
  readonly refusedEntries = new RefusedEntries();
  readonly log = new RequestLog();
  readonly underway = new Underway();
  readonly pace = new WorkPace();
  /** How fast accounts may upload, by their user ids. Others have no limit. */
  readonly uploadPaces = new Map<number, SharedPace>();
  clientConfig: object = firstClientConfig;
  promotions: Promotions = { ads: [] };
  /** What clients have told of people who saw an ad or clicked on it. */
  adReports: unknown[] = [];
  /** What the collectors tell clients about how much to report. */
  collectors: CollectorSettings = firstCollectors;
  /** What people would have got on their phones and by mail. */
  outbox: SentCode[] = [];
  /** Replaces fields of what clients hear of updates. */
  updatePolicy: Partial<UpdatePolicy> = {};
  /** What clients have told of their versions. */
  versionReports: unknown[] = [];
  /** What every account has saved from elsewhere. */
  collection: CollectionEntry[] = [];

  reset(): void {
    this.faults.set([]);
    this.manner = undefined;
    this.underway.meet(this.faults);
    this.limits.clear();
    this.pace.seconds = 0;
    this.uploadPaces.clear();
    this.refusedEntries.set({});
    this.log.clear();
    this.clientConfig = firstClientConfig;
    this.collection = [];
    this.promotions = { ads: [] };
    this.adReports = [];
    this.updatePolicy = {};
    this.versionReports = [];
    this.outbox = [];
    this.collectors = firstCollectors;
  }
}
