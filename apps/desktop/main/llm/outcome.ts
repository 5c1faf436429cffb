/**
 * The two outcome shapes of connection operations, told apart by success.
 */
export const SUCCEEDED = { success: true } as const;

export function refused(error: string) {
  return { success: false, error } as const;
}
