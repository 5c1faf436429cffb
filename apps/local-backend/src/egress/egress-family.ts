import { egressUpstreamTimeoutMs } from '@ostral/core/agent/egress-timeouts';
import { parseVapiCallRequest, vapiCallSchema } from '@ostral/core/phone/call-request';
import type { Context } from 'hono';
import { z } from 'zod';
import type { Family } from '../family';
import { ApiError } from '../http/api-error';
import { askUpstream } from '../http/ask-upstream';
import { answerData, readJson } from '../http/json';

const EGRESS = '/api/v1/egress';
/** Shorter than the app's own limit, so that it learns why the request failed. */
const CALLS_TIMEOUT_MS = 25_000;

const SERVICES = {
  research: {
    feature: 'Research',
    service: 'The research service',
    timeoutMs: egressUpstreamTimeoutMs('fiber'),
  },
  images: {
    feature: 'Image generation',
    service: 'The image service',
    timeoutMs: egressUpstreamTimeoutMs('image'),
  },
  calls: { feature: 'Managed calling', service: 'The call service', timeoutMs: CALLS_TIMEOUT_MS },
};

/** The routes whose path at the outside service is not part of their own. */
const FIXED_ROUTES: [route: string, service: keyof typeof SERVICES, path: string][] = [
  ['fiber/social-lookup-trigger', 'research', '/v1/social-media-lookup/trigger'],
  ['fiber/social-lookup-poll', 'research', '/v1/social-media-lookup/polling'],
  ['fiber/linkedin-company-posts', 'research', '/v1/linkedin-live-fetch/company-posts'],
  ['fiber/linkedin-profile-posts', 'research', '/v1/linkedin-live-fetch/profile-posts'],
  ['fiber/linkedin-profile-comments', 'research', '/v1/linkedin-live-fetch/profile-comments'],
  ['fiber/linkedin-post-comments', 'research', '/v1/linkedin-live-fetch/post-comments'],
  ['fiber-alpha/v1/flights/search', 'research', '/v1/flights/search'],
  ['image/generate', 'images', '/generate'],
  ['image/edit', 'images', '/edit'],
];

const anyObject = z.record(z.string(), z.unknown());

/**
 * Research, images and phone calls. A request's JSON goes on to the upstream that the owner has set up, and the
 * upstream's JSON comes back as the envelope's data. Without an upstream the answer is an error that says so.
 */
export const egressFamily: Family = {
  name: 'egress',
  routes(app, { upstreams }) {
    async function relay(c: Context, name: keyof typeof SERVICES, path: string, body?: object) {
      const { feature, ...request } = SERVICES[name];
      return answerData(
        c,
        await askUpstream(c, upstreams.require(name, feature), { ...request, path, body }),
      );
    }

    for (const [route, service, path] of FIXED_ROUTES)
      app.post(`${EGRESS}/${route}`, async (c) => relay(c, service, path, await readJson(c, anyObject)));

    // The patterns keep a parameter from leading anywhere else at the upstream.
    app.post(`${EGRESS}/fiber/v1/:path{[a-z/-]+}`, async (c) =>
      relay(c, 'research', `/v1/${c.req.param('path')}`, await readJson(c, anyObject)),
    );
    app.get(`${EGRESS}/vapi/call/:id{[\\w-]+}`, (c) => relay(c, 'calls', `/call/${c.req.param('id')}`));

    app.post(`${EGRESS}/vapi/call`, async (c) => {
      const request = parseVapiCallRequest(await readJson(c, vapiCallSchema));
      if (!request.ok) throw new ApiError(400, request.code, request.message);
      return relay(c, 'calls', '/call', request.data);
    });
  },
};
