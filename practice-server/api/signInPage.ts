// The pages of the sign-in window: the people to sign in as, and the page that hands the result to
// the window that asked for it.

import { html, raw } from 'hono/html';
import type { PracticeUser } from '../identity/users';

/**
 * Shared by both pages. It is inserted with raw, since escaping would turn its quotation marks
 * into entities that a style element does not decode.
 */
const STYLE = `
  :root { color-scheme: light; font: 15px/1.45 system-ui, "Segoe UI", Roboto, sans-serif; color: #1d2b3a; }
  * { box-sizing: border-box; }
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 24px; background: #eef2f7; }
  main { width: 100%; max-width: 400px; }
  h1 { margin: 0 0 4px; font-size: 24px; line-height: 1.25; letter-spacing: -0.01em; }
  p { margin: 0 0 20px; color: #526272; }
  form { display: grid; gap: 10px; }
  button { font: inherit; color: inherit; text-align: left; cursor: pointer; border: 1px solid #ccd6e0;
    border-radius: 12px; background: #fff; padding: 12px 16px; transition: border-color .12s, box-shadow .12s; }
  button:hover { border-color: #3863b9; box-shadow: 0 2px 8px rgb(29 43 58 / 10%); }
  button:focus-visible { outline: 3px solid #8fb0ea; outline-offset: 2px; }
  strong, span { display: block; }
  strong { font-weight: 600; }
  span { font-size: 13px; color: #526272; }
  .quiet { margin-top: 6px; text-align: center; border-color: transparent; background: none; color: #3863b9; }
  .quiet:hover { box-shadow: none; background: #e2e9f3; }
`;

/** Every person is a button of one form, which comes back to the same address with the choice. */
export function signInPage(users: readonly PracticeUser[], query: Record<string, string>) {
  // A form sent with get replaces the query of its address, so the remaining parameters must
  // travel as hidden fields. login_hint is taken out because the chosen button supplies it, and a
  // second value would compete with it; prompt is not sent back either.
  const { prompt: _prompt, login_hint: _hint, ...rest } = query;
  // A browser submits only the button that was pressed: a person gives login_hint with the email,
  // Cancel gives cancel=yes. Names and values are escaped by the html tag.
  return html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>Sign in</title>
        <link rel="icon" href="data:," />
        <style>${raw(STYLE)}</style>
      </head>
      <body>
        <main>
          <h1>Choose who you are</h1>
          <p>These people and their learners are made up. No password is needed.</p>
          <form method="get" action="/authorize">
            ${Object.entries(rest).map(([name, value]) => html`<input type="hidden" name="${name}" value="${value}" />`)}
            ${users.map(
              (user) => html`<button name="login_hint" value="${user.email}">
                <strong>${user.name}</strong><span>${user.description}</span>
              </button>`,
            )}
            <button class="quiet" name="cancel" value="yes">Cancel</button>
          </form>
        </main>
      </body>
    </html>`;
}

/**
 * The response is written into the page as a script literal and posted to the window that asked.
 * The browser delivers the message only if that window has the origin targetOrigin, so a wrong
 * origin means the asker hears nothing.
 */
export function closingPage(response: Record<string, string>, targetOrigin: string) {
  // Inside a script, "<" could end it.
  const literal = (value: unknown) => raw(JSON.stringify(value).replaceAll('<', '\\u003c'));
  // The page works in a popup, where the opener is asked first, and in a frame, where the parent
  // is used. Opened on its own it has neither and posts nothing. Only a popup closes itself. The
  // literals need raw, because escaped quotation marks would break the script; the replaced "<"
  // reads back as the same character there.
  return html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <title>Signed in</title>
        <link rel="icon" href="data:," />
        <style>${raw(STYLE)}</style>
      </head>
      <body>
        <main><h1>Done</h1><p>You can close this window.</p></main>
        <script>
          const opener = window.opener || (window.parent === window ? null : window.parent);
          const message = { type: 'authorization_response', response: ${literal(response)} };
          if (opener) opener.postMessage(message, ${literal(targetOrigin)});
          if (window.opener) window.close();
        </script>
      </body>
    </html>`;
}
