// A client of its own that a test can kill. Loads files into a folder, and tells of each that has ended.
import { TestClient } from './testDownloads';

const { userData, folder, files } = JSON.parse(process.argv[2]!);
const client = new TestClient(userData);
for (const [taskId, file] of files.entries()) {
  const { ended } = client.start(String(taskId), folder, file);
  void ended.then(event => console.log(event.type));
}
