/**
 * Styles a page of two columns, a form on the left and the output in `main` on the right. The body
 * is as high as the window, so the form and the panels in `main` scroll by themselves;
 * `min-height: 0` lets those panels shrink enough for that. Up to 900px the columns are stacked
 * and the form grows with the page, and up to 520px pairs of fields are stacked too. Theme colours
 * come from custom properties that this text only reads, so the page has to define them. States
 * hang on classes and on `aria-selected`, which the markup and script must set.
 */
export const DEMO_PAGE_STYLES = `
body {
  display: grid;
  grid-template-columns: minmax(380px, 5fr) minmax(0, 6fr);
  gap: 8px;
  height: 100vh;
  padding: 8px;
  font-size: 13px;
  line-height: 20px;
}
h1, h2, p { margin: 0; }
.form { padding: 12px 12px 40px; overflow: auto; }
.form > * { margin-bottom: 24px; }
.form > header { display: flex; align-items: center; justify-content: space-between; }
h1 { font-size: 16px; }
h2 { font-size: 13px; font-weight: 600; }
small, .hint { color: var(--text-3); font-size: 12px; font-weight: 400; line-height: 16px; }
small { margin-left: 8px; }
section, fieldset { display: grid; gap: 10px; }
fieldset { min-width: 0; margin: 16px 0 0; padding: 16px 0 0; border: 0; border-top: 1px solid var(--line); }
legend { float: left; padding: 0; font-weight: 600; }
summary { font-weight: 600; }
label { display: grid; gap: 4px; min-width: 0; color: var(--text-2); font-weight: 500; }
.pair { display: grid; grid-template-columns: repeat(2, minmax(0, 1fr)); gap: 10px 12px; }
input, select, textarea {
  width: 100%;
  height: 32px;
  padding: 0 10px;
  border: 1px solid var(--line-strong);
  border-radius: 7px;
  background: var(--float);
  color: var(--text);
  font-weight: 400;
}
textarea { height: auto; padding: 6px 10px; resize: vertical; }
::placeholder { color: var(--text-3); }

.buttons { display: flex; flex-wrap: wrap; gap: 8px; }
button {
  justify-self: start;
  height: 32px;
  padding: 0 12px;
  border: 1px solid var(--line-strong);
  border-radius: 7px;
  background: var(--float);
  font-weight: 500;
}
button:hover { border-color: var(--text-3); }
button.primary { border-color: transparent; background: var(--accent); color: var(--on-accent); }
button.danger { color: var(--error); }
button:disabled { opacity: 0.5; }

.tabs { display: grid; grid-template-columns: repeat(2, minmax(0, 1fr)); gap: 4px; padding: 3px; border-radius: 10px; background: var(--tint); }
.tabs button { justify-self: stretch; height: auto; padding: 6px 10px; border: 0; background: none; color: var(--text-2); }
.tabs button[aria-selected="true"] { background: var(--float); color: var(--text); box-shadow: 0 1px 2px rgb(0 0 0 / 12%); }
.tabs code { display: block; color: var(--text-3); font-weight: 400; }
[role="tabpanel"]:not(pre) { display: grid; gap: 10px; }
.route { display: flex; flex-wrap: wrap; align-items: baseline; gap: 8px; color: var(--text-3); }
.route b { color: var(--accent); }
.route code { color: var(--text); font-size: 13px; }

#status { display: flex; align-items: center; gap: 6px; color: var(--text-3); font-size: 12px; }
#status::before { width: 7px; height: 7px; border-radius: 50%; background: currentColor; content: ""; }
#status.connected::before { background: var(--success); }
#status.failed::before { background: var(--error); }
#notice { position: sticky; top: -12px; z-index: 1; padding: 10px 12px; border-radius: 10px; background: var(--accent-soft); overflow-wrap: anywhere; }
#notice > * { display: block; }
#notice.success { background: var(--success-soft); }
#notice.warn { background: var(--warning-soft); }
#notice.error { background: var(--error-soft); }

pre { margin: 0; overflow: auto; font: 12.5px/20px var(--mono); overflow-wrap: anywhere; white-space: pre-wrap; }
#response, #log { min-height: 44px; max-height: 320px; padding: 12px; border-radius: 10px; background: var(--well); }
main {
  display: flex;
  flex-direction: column;
  min-width: 0;
  min-height: 0;
  border-radius: 14px;
  background: var(--paper);
  box-shadow: 0 0 0 1px var(--line);
}
main > .tabs { align-self: start; margin: 12px; }
main > [role="tabpanel"] { flex: 1; align-content: start; min-height: 0; padding: 12px 24px 24px; overflow: auto; }
article > header { display: flex; justify-content: space-between; color: var(--text-3); font-size: 12px; }
article > div { font-size: 15px; line-height: 26px; overflow-wrap: anywhere; white-space: pre-wrap; }
article.user, article.event { padding: 8px 16px; border-radius: 10px; background: var(--tint); }
article.sync b { color: var(--success); }
article.error > div, article.error b { color: var(--error); }

@media (max-width: 900px) {
  body { grid-template-columns: minmax(0, 1fr); height: auto; }
  .form { overflow: visible; }
  main { height: 80vh; }
}
@media (max-width: 520px) {
  .pair, #modeTabs { grid-template-columns: minmax(0, 1fr); }
}
`
