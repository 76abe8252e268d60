// What a batch of transfer progress costs the pages: 250 reports merged into a list of 20,000 tasks.
import type { TransferTaskSnapshot } from '../common/transferTask';
import { createAppStore } from '../renderer/mainPage/appStore';
import { transferActions } from '../renderer/transfer/transferSlice';

const report = (number: number, loadedBytes: number): TransferTaskSnapshot => ({
  id: `task-${number}`,
  kind: 'normal',
  direction: 'download',
  name: `photo ${number}.jpg`,
  totalBytes: 5_000_000,
  loadedBytes,
  status: 'running',
  errorMessage: null,
  createdAt: 1_700_000_000_000 + number,
  localFilePath: `/home/harbel/Downloads/photo ${number}.jpg`,
  bytesPerSec: 1_000_000,
});

const store = createAppStore();
const downloads = Array.from({ length: 20_000 }, (_, number) => report(number, 0));
store.dispatch(transferActions.hydrate({ uploads: [], downloads, offline: [] }));

const times: number[] = [];
for (let run = 1; run <= 50; run++) {
  const batch = Array.from({ length: 250 }, (_, at) => report((run * 7 + at * 79) % 20_000, run * 1000));
  const start = performance.now();
  store.dispatch(transferActions.tasksUpserted(batch));
  times.push(performance.now() - start);
}
times.sort((a, b) => a - b);
console.log(
  `250 reports into 20,000 tasks: ${times[25]?.toFixed(1)} ms a batch, at most ${times[49]?.toFixed(1)} ms`,
);
