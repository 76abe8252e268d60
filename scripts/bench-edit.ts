// How fast files of the drive open outside the client. Needs a built client: npm run build. The figures say most on
// an idle machine.
import { printHeads } from './drive/figures';
import { timeFilms } from './edit/timeFilms';

printHeads('films');
await timeFilms();
