/*
 * Decides whether an action is told: one with a listed tag passes without sampling while the
 * session and the last minute have room, any other depends on the sampling function. Only forced
 * admissions use up that room, and reset, called when a session begins, frees it.
 */
import { type Fields, isPlainRecord } from '../../../../../common/isRecord';

const minuteMs = 60_000;
const longestTag = 64;

/** Actions with these tags are told whatever the rates say, up to a limit. */
export class ForcedActions {
  private readonly attribute: string;
  private readonly tags: readonly unknown[];
  private readonly mostPerSession: number;
  private readonly mostPerMinute: number;
  private readonly isDropped: boolean;
  private count = 0;
  private times: number[] = [];

  constructor(option: unknown) {
    const given: Fields = isPlainRecord(option) ? option : {};
    this.attribute = String(given.attribute ?? 'data-oxwell-action-tag');
    this.tags = Array.isArray(given.forceReportTags) ? given.forceReportTags : [];
    this.mostPerSession = Number(given.maxForcedActionsPerSession ?? 20);
    this.mostPerMinute = Number(given.maxForcedActionsPerMinute ?? 10);
    this.isDropped = given.onLimitExceeded === 'drop';
  }

  tagOf(target: Element): string | undefined {
    // The nearest element with the attribute counts; a tag that is blank or longer than 64
    // characters is taken as none.
    const tag = target.closest(`[${this.attribute}]`)?.getAttribute(this.attribute)?.trim();
    return tag && tag.length <= longestTag ? tag : undefined;
  }

  admits(tag: string | undefined, isSampled: () => boolean): boolean {
    if (!tag || !(this.tags.includes(tag) || this.tags.includes('*'))) return isSampled();
    const now = Date.now();
    this.times = this.times.filter(time => now - time <= minuteMs);
    if (this.count >= this.mostPerSession || this.times.length >= this.mostPerMinute) {
      // With the defaults the eleventh forced action within a minute ends here: it is refused
      // under drop, else sampled like an untagged one.
      return !this.isDropped && isSampled();
    }
    this.count++;
    this.times.push(now);
    return true;
  }

  reset(): void {
    this.count = 0;
    this.times = [];
  }
}
