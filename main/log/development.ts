/** False in the client that people use. */
export const isDevelopment = process.env.NODE_ENV !== 'production';
