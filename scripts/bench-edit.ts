// How fast files of the drive open outside the client, and how fast edits come back. Needs a built client: npm run
// build. The figures say most on an idle machine.
import { printHeads } from './drive/figures';
import { timeEdits } from './edit/timeEdits';
import { timeFilms } from './edit/timeFilms';
import { timeSnapshots } from './edit/timeSnapshots';

printHeads('documents');
await timeEdits();
await timeSnapshots();
printHeads('films');
await timeFilms();
