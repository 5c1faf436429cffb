import type { Context } from 'hono';
import { html } from 'hono/html';
import { answerPage } from '../http/page';
import { ANTHROPIC_API_URL, type SignInForm } from './sign-in-form';

export function answerSignInForm(c: Context, form: SignInForm, hasStoredKey: boolean, problem?: string) {
  const baseUrl = form.baseUrl === ANTHROPIC_API_URL ? '' : form.baseUrl;
  const body = html`
    <p>Your account lives on this computer. Ostral reaches Claude with your own API key.</p>
    <form method="post">
      <label>Your name<input name="name" value="${form.name}" maxlength="100" autocomplete="name" required ${form.name ? '' : 'autofocus'} /></label>
      <label>Anthropic API key<input name="apiKey" type="password" autocomplete="off" placeholder="sk-ant-…" aria-describedby="key-hint" ${hasStoredKey ? '' : 'required'} ${form.name ? 'autofocus' : ''} /></label>
      <small id="key-hint">${hasStoredKey ? 'Leave it empty to keep the key you gave before.' : 'It is tested now and stored encrypted on this computer.'}</small>
      <details ${baseUrl ? 'open' : ''}>
        <summary>Use another endpoint</summary>
        <label>Base URL<input name="baseUrl" type="url" value="${baseUrl}" placeholder="${ANTHROPIC_API_URL}" /></label>
      </details>
      ${problem && html`<p role="alert">${problem}</p>`}
      <button>Sign in</button>
    </form>`;
  return answerPage(c, { title: 'Sign in to Ostral', body, status: problem ? 400 : 200 });
}

export function answerSignedIn(c: Context) {
  return answerPage(c, {
    title: 'You are signed in',
    body: html`<p>You can close this tab and go back to Ostral.</p>`,
  });
}

export function answerStartOver(c: Context) {
  return answerPage(c, {
    title: 'Start from the app',
    body: html`<p>This sign-in is no longer open. Go back to Ostral and sign in from there.</p>`,
    status: 403,
  });
}
