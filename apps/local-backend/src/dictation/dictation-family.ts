import { EGRESS_UPSTREAM_TIMEOUT_MS } from '@ostral/core/agent/egress-timeouts';
import { z } from 'zod';
import type { Family } from '../family';
import { ApiError } from '../http/api-error';
import { answerData } from '../http/json';

const transcript = z.object({ text: z.string() });
const MAX_DETAIL_LENGTH = 300;

/**
 * The "speech" upstream's URL is the transcription endpoint itself. It gets the form as it came ("file", and
 * perhaps "language_code") with the key as a bearer token, and answers JSON with a "text".
 */
export const dictationFamily: Family = {
  name: 'dictation',
  routes(app, { upstreams }) {
    app.post('/api/v1/egress/dictation/transcribe', async (c) => {
      const { url, key } = upstreams.require('speech', 'Transcription');
      const form = await c.req.formData().catch(() => undefined);
      if (!(form?.get('file') instanceof File))
        throw new ApiError(400, 'invalid_request', 'Send the recording in the form field "file".');

      const answer = await fetch(url, {
        method: 'POST',
        body: form,
        headers: key ? { Authorization: `Bearer ${key}` } : {},
        // A redirect could carry the key to another host.
        redirect: 'error',
        signal: AbortSignal.any([
          c.req.raw.signal,
          AbortSignal.timeout(EGRESS_UPSTREAM_TIMEOUT_MS.dictation),
        ]),
      }).catch(() => {
        throw new ApiError(
          502,
          'upstream_unreachable',
          `The speech service did not answer. Check its address in ${upstreams.settingsFile}.`,
        );
      });
      // Never the upstream's own status: the app would take a 401 for the end of its sign-in.
      if (!answer.ok) {
        const body = await answer.text();
        const detail = (key ? body.replaceAll(key, '[key]') : body).slice(0, MAX_DETAIL_LENGTH);
        throw new ApiError(502, 'upstream_failed', `The speech service answered ${answer.status}: ${detail}`);
      }
      const { data } = transcript.safeParse(await answer.json().catch(() => undefined));
      if (!data)
        throw new ApiError(502, 'upstream_failed', 'The speech service answered without a transcript.');
      return answerData(c, data);
    });
  },
};
