/** The part of the package that sends requests: the whole takes twice the memory, in each thread. */
declare module 'undici/lib/dispatcher/agent.js' {
  export { Agent as default } from 'undici';
}
