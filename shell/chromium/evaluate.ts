import type { Session } from './protocol';

/**
 * Runs an expression in a page or worker and answers its value, awaited and as plain data. A page's frames are told
 * apart by their contexts.
 */
export async function evaluate<Value>(
  session: Session,
  expression: string,
  uniqueContextId?: string,
): Promise<Value> {
  const { result, exceptionDetails } = await session.send<{
    result: { value: Value };
    exceptionDetails?: { text: string; exception?: { description?: string } };
  }>('Runtime.evaluate', { expression, uniqueContextId, awaitPromise: true, returnByValue: true });
  if (!exceptionDetails) return result.value;
  const { exception, text } = exceptionDetails;
  throw new Error(exception?.description?.split('\n    at ')[0] ?? text);
}
