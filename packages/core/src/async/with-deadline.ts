import { delay } from './delay';

/**
 * The operation's result, or `undefined` when `ms` milliseconds pass first.
 * The operation is not cancelled; whatever it does after the deadline is ignored.
 */
export function withDeadline<T>(operation: PromiseLike<T>, ms: number): Promise<T | undefined> {
  return new Promise((resolve, reject) => {
    const cancel = delay(() => resolve(undefined), ms);
    Promise.resolve(operation).then(resolve, reject).finally(cancel);
  });
}
