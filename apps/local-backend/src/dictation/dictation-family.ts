import { egressUpstreamTimeoutMs } from '@ostral/core/agent/egress-timeouts';
import { z } from 'zod';
import type { Family } from '../family';
import { ApiError } from '../http/api-error';
import { askUpstream } from '../http/ask-upstream';
import { answerData } from '../http/json';

const transcript = z.object({ text: z.string() });

/**
 * The "speech" upstream's URL is the transcription endpoint itself. It gets the form as it came ("file", and
 * perhaps "language_code") with the key as a bearer token, and answers JSON with a "text".
 */
export const dictationFamily: Family = {
  name: 'dictation',
  routes(app, { upstreams }) {
    app.post('/api/v1/egress/dictation/transcribe', async (c) => {
      const upstream = upstreams.require('speech', 'Transcription');
      const form = await c.req.formData().catch(() => undefined);
      const recording = form?.get('file');
      if (!(recording instanceof File))
        throw new ApiError(400, 'invalid_request', 'Send the recording in the form field "file".');

      const answer = await askUpstream(c, upstream, {
        service: 'The speech service',
        body: form,
        timeoutMs: egressUpstreamTimeoutMs('dictation', recording.size),
      });
      const { data } = transcript.safeParse(answer);
      if (!data)
        throw new ApiError(502, 'upstream_failed', 'The speech service answered without a transcript.');
      return answerData(c, data);
    });
  },
};
