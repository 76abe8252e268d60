export * from '../../../common/DomainError';
export * from './authErrors';
export * from './failureClass';
export * from './messageOf';
export * from './requestErrors';
export * from './safeBoxErrors';
export * from './serverErrors';
