import { createSocket } from 'node:dgram';
import { isLocalHost } from '../../common/hosts';
import { answerNameQuestion } from './answerNameQuestion';

/**
 * Stands for the name servers of other providers: knows the names of this machine, and no other. Where another program
 * has the port, there is none.
 */
export function startNameServer(port: number): () => void {
  const socket = createSocket('udp4');
  socket.on('error', () => {}); // the port is taken, or who asked is gone
  socket.on('message', (question, { address, port: asker }) => {
    const find = (name: string, family: 4 | 6) =>
      isLocalHost(name) ? (family === 4 ? ['127.0.0.1'] : []) : undefined;
    try {
      socket.send(answerNameQuestion(question, find), asker, address);
    } catch {
      // It was no question.
    }
  });
  socket.bind(port, '127.0.0.1');
  return () => socket.close();
}
