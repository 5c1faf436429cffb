/*
 * Zod pieces shared by the handlers: ids must be non-empty strings.
 */
import { z } from 'zod';

export const nonEmpty = z.string().min(1);
export const sessionParams = z.object({ sessionId: nonEmpty });
