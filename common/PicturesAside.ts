const isLong = (text: string) => text.length > 1000;

const pictures = /data:image\/[\w+.-]+;base64,[\w+/=]+/g;

/** Stands for a long address of a picture. No text holds it by chance, and a picture may have it as its address. */
const mark = `data:image/png;aside-${Math.random().toString(36).slice(2)}-`;
const marks = new RegExp(`${mark}(\\d+)`, 'g');

/** Pictures that hold themselves are megabytes long, and each step of work on a text would go through them. */
export class PicturesAside {
  private readonly addresses: string[] = [];

  put(address: string): string {
    return isLong(address) ? mark + (this.addresses.push(address) - 1) : address;
  }

  putAllOf(text: string): string {
    return isLong(text) ? text.replace(pictures, address => this.put(address)) : text;
  }

  /** The parts are only hung together, which costs nothing until somebody reads the whole. */
  giveBack(text: string): string {
    return text
      .split(marks)
      .map((part, turn) => (turn % 2 ? this.addresses[Number(part)]! : part))
      .reduce((whole, part) => whole + part);
  }
}
