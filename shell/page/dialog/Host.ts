import type { DialogQuestion, DialogReply } from '../../dialogMessages';

interface Asked {
  question: DialogQuestion;
  resolve(reply: DialogReply): void;
}

/** The host calls into the page, never the other way round: it fetches each question and brings the reply. */
export class Host {
  private readonly asked: Asked[] = [];
  private fetch: (() => void) | undefined;

  ask(question: DialogQuestion): Promise<DialogReply> {
    return new Promise(resolve => {
      this.asked.push({ question, resolve });
      this.fetch?.();
    });
  }

  async nextQuestion(): Promise<DialogQuestion> {
    if (!this.asked.length)
      await new Promise<void>(resolve => {
        this.fetch = resolve;
      });
    return this.asked[0]!.question;
  }

  reply(reply: DialogReply): void {
    this.asked.shift()?.resolve(reply);
  }
}
