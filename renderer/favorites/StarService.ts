import { batchesOf } from '../drive/services/batches';
import { createServiceToken } from '../foundation/container/ServiceContainer';
import { DomainError } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import type { StarApi, StarFile, StarQuery } from './StarApi';

/** Its codes begin with "star/". */
export class StarError extends DomainError {
  override name = 'StarError';
}

export interface StarOutcome {
  succeeded: string[];
  failed: string[];
  /** What has ended the batch. */
  cause?: unknown;
}

const filesPerRequest = 100;
const queriesPerRequest = 500;

export const starServiceToken = createServiceToken<StarService>('StarService');

/** Marks files as favourites. */
export class StarService {
  constructor(private readonly needs: { api: Pick<StarApi, 'batchQueryStar' | 'setStar'> }) {}

  /** Whether each file is a favourite, by its key. Asks as long as somebody wants to know. */
  async batchQuery(items: readonly StarQuery[], signal?: AbortSignal): Promise<Map<string, boolean>> {
    const states = new Map<string, boolean>();
    try {
      for (const batch of batchesOf(items, queriesPerRequest)) {
        if (signal?.aborted) break;
        for (const { key, favorited } of await this.needs.api.batchQueryStar(batch))
          states.set(key, favorited);
      }
    } catch (cause) {
      throw new StarError({ code: 'star/batch_query_failed', message: translate('收藏状态查询失败'), cause });
    }
    return states;
  }

  /** Never fails: it tells which files the service has refused, or never heard of. */
  async setStarBatch(files: readonly StarFile[], addStar: boolean): Promise<StarOutcome> {
    const done = new Set<string>();
    let cause: unknown;
    for (const batch of batchesOf(files, filesPerRequest)) {
      try {
        const results = await this.needs.api.setStar(batch, addStar);
        const refused = new Set(results.filter(({ ret }) => ret !== 0).map(({ fileId }) => fileId));
        // The service needn't name those that it took.
        for (const { fileId } of batch) if (!refused.has(fileId)) done.add(fileId);
      } catch (error) {
        cause = error;
        break;
      }
    }
    const keys = files.map(({ fileId }) => fileId);
    return {
      succeeded: keys.filter(key => done.has(key)),
      failed: keys.filter(key => !done.has(key)),
      cause,
    };
  }
}
