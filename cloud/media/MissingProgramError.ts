/** What the cloud does with a program that this machine lacks. The message is for whoever runs the cloud. */
export class MissingProgramError extends Error {
  constructor(program: string, debianPackage: string) {
    super(`这台电脑没有安装 ${program}。安装方法：sudo apt install ${debianPackage}`);
  }
}
