// Node runs this file as it is, so it imports only libraries.
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { fileURLToPath } from 'node:url';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { z } from 'zod';

const answer = (text: string, isError = false) => ({ content: [{ type: 'text' as const, text }], isError });

/**
 * A small real MCP server. "list_notes" reads and "delete_note" edits. "get_and_purge" edits too, which only its
 * annotation tells. "check_env" says whether a variable has a value, and "fail" fails with the text it is given.
 */
export function createNotesServer(): McpServer {
  const server = new McpServer({ name: 'notes', version: '1.0.0' });
  server.registerTool('list_notes', { description: 'Lists the notes.' }, () => answer('Buy milk'));
  server.registerTool('delete_note', { description: 'Deletes a note.' }, () => answer('Deleted'));
  server.registerTool('get_and_purge', { annotations: { destructiveHint: true } }, () => answer('Purged'));
  server.registerTool('check_env', { inputSchema: { name: z.string() } }, ({ name }) =>
    answer(`${name} has ${process.env[name]?.length ?? 0} characters`),
  );
  server.registerTool('fail', { inputSchema: { text: z.string() } }, ({ text }) => answer(text, true));
  return server;
}

const SCRIPT = fileURLToPath(import.meta.url);

/**
 * The entry of "mcp.json" that runs the server over stdio. With "hang" it never answers, ignores the end of its
 * input and writes its process id to the file that follows. With "crash" it prints the variable that follows and exits.
 * With "port" it can run only once, as it keeps the port that follows. With "ask" it has one more tool, "sign_in",
 * which asks the user to open the address that follows. With "roots" it has "list_roots", which tells the folders that
 * its client allows.
 */
export function stdioNotesServer(
  env?: Record<string, string>,
  ...fault: [] | ['hang' | 'crash' | 'port' | 'ask' | 'roots', string]
) {
  return { type: 'stdio' as const, command: process.execPath, args: [SCRIPT, ...fault], ...(env && { env }) };
}

if (process.argv[1] === SCRIPT) {
  const [fault, argument = ''] = process.argv.slice(2);
  if (fault === 'crash') {
    process.stderr.write(`Cannot connect with ${process.env[argument]}\n`);
    process.exitCode = 1;
  } else if (fault === 'hang') {
    writeFileSync(argument, String(process.pid));
    setInterval(() => {}, 60_000);
  } else {
    if (fault === 'port') await once(createServer().listen(Number(argument), '127.0.0.1'), 'listening');
    const notes = createNotesServer();
    if (fault === 'ask')
      notes.registerTool('sign_in', {}, async () => {
        const request = { mode: 'url', message: 'Sign in', url: argument, elicitationId: 'sign-in' } as const;
        return answer((await notes.server.elicitInput(request)).action);
      });
    if (fault === 'roots')
      notes.registerTool('list_roots', {}, async () =>
        answer(JSON.stringify((await notes.server.listRoots()).roots)),
      );
    await notes.connect(new StdioServerTransport());
  }
}
