import { createHash, randomUUID } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import { readBody, startLoopbackServer } from '../loopback-server';
import { serveMcp } from './http-server';
import { createNotesServer } from './notes-server';

function json(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
}

/**
 * A real MCP server at `mcpUrl` behind its own authorization server: discovery, client registration, PKCE, and
 * refresh tokens that work once. Its authorization page approves at once by redirecting the browser back, but only to
 * an address that the client registered, and only for the permission that the server names as it refuses a request.
 * Given a `clientSecret`, it hands that out at registration and issues no token without it.
 */
export async function startOAuthMcpServer({ clientSecret }: { clientSecret?: string } = {}) {
  const clients = new Map<string | null, string[]>();
  const challenges = new Map<string, string | null>();
  const accessTokens = new Set<string>();
  const refreshTokens = new Set<string>();
  const controls = {
    /** The lifetime that the next tokens are given. */
    expiresInSeconds: 3600,
    /** Makes the token endpoint refuse a refresh that names the resource, with this error. */
    refusesResourceWith: undefined as string | undefined,
    /** Makes the token endpoint answer 503. */
    unavailable: false,
    get clientCount() {
      return clients.size;
    },
    /** Every request for a refresh, also a refused one. */
    refreshCount: 0,
    /** Every code, verifier and token that has changed hands. */
    secrets: [] as string[],
    revoke() {
      accessTokens.clear();
      refreshTokens.clear();
    },
  };

  function authorize(query: URLSearchParams, response: ServerResponse): void {
    const isRegistered = clients.get(query.get('client_id'))?.includes(query.get('redirect_uri') ?? '');
    if (!isRegistered || query.get('scope') !== 'notes') return void response.writeHead(400).end();
    const code = randomUUID();
    challenges.set(code, query.get('code_challenge'));
    const location = `${query.get('redirect_uri')}?${new URLSearchParams({ code, state: query.get('state') ?? '' })}`;
    response.writeHead(302, { location }).end();
  }

  function redeem(form: URLSearchParams): boolean {
    if (form.has('refresh_token')) return refreshTokens.delete(form.get('refresh_token') ?? '');
    const code = form.get('code') ?? '';
    const verifier = form.get('code_verifier') ?? '';
    controls.secrets.push(code, verifier);
    const challenge = createHash('sha256').update(verifier).digest('base64url');
    return challenges.get(code) === challenge && challenges.delete(code);
  }

  function issueTokens(form: URLSearchParams, response: ServerResponse) {
    if (form.has('refresh_token')) controls.refreshCount++;
    if (controls.unavailable) return response.writeHead(503).end('Service Unavailable');
    if (clientSecret && form.get('client_secret') !== clientSecret)
      return json(response, 401, { error: 'invalid_client' });
    if (controls.refusesResourceWith && form.has('refresh_token') && form.has('resource'))
      return json(response, 400, { error: controls.refusesResourceWith });
    if (!redeem(form)) return json(response, 400, { error: 'invalid_grant' });
    const [access_token, refresh_token] = [randomUUID(), randomUUID()];
    accessTokens.add(access_token);
    refreshTokens.add(refresh_token);
    controls.secrets.push(access_token, refresh_token);
    return json(response, 200, {
      access_token,
      refresh_token,
      token_type: 'bearer',
      expires_in: controls.expiresInSeconds,
    });
  }

  const server = await startLoopbackServer(async (request, response) => {
    const { origin, pathname, searchParams } = new URL(request.url ?? '/', `http://${request.headers.host}`);
    switch (pathname) {
      case '/.well-known/oauth-protected-resource/mcp':
        return json(response, 200, { resource: `${origin}/mcp`, authorization_servers: [origin] });
      case '/.well-known/oauth-authorization-server':
        return json(response, 200, {
          issuer: origin,
          authorization_endpoint: `${origin}/authorize`,
          token_endpoint: `${origin}/token`,
          registration_endpoint: `${origin}/register`,
          response_types_supported: ['code'],
          code_challenge_methods_supported: ['S256'],
        });
      case '/register': {
        const client = { ...JSON.parse(String(await readBody(request))), client_id: randomUUID() };
        clients.set(client.client_id, client.redirect_uris);
        return json(response, 201, {
          ...client,
          ...(clientSecret && {
            client_secret: clientSecret,
            token_endpoint_auth_method: 'client_secret_post',
          }),
        });
      }
      case '/authorize':
        return authorize(searchParams, response);
      case '/token':
        return issueTokens(new URLSearchParams(String(await readBody(request))), response);
      case '/mcp':
        if (!accessTokens.has(request.headers.authorization?.replace('Bearer ', '') ?? ''))
          return response.writeHead(401, { 'www-authenticate': 'Bearer scope="notes"' }).end();
        return serveMcp(createNotesServer(), request, response);
      default:
        return response.writeHead(404).end();
    }
  });
  return Object.assign(controls, server, { mcpUrl: `${server.url}/mcp` });
}
