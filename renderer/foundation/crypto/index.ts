export * from './aes';
export * from './digests';
export * from './rsa';
