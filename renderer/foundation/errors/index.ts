export * from './authErrors';
export * from './DomainError';
export * from './failureClass';
export * from './messageOf';
export * from './requestErrors';
export * from './safeBoxErrors';
export * from './serverErrors';
