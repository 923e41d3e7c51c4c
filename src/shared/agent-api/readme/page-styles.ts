/**
 * Lays out the contract page: a sticky header, a side menu and the text column. It follows
 * PAGE_BASE_STYLES in the same style element, so it wins at equal specificity. The header's 60px
 * returns in the menu's `top` and `max-height`, and in `scroll-padding-top`, where 76px leaves
 * 16px above a heading reached by a link; change them together, along with the script's 80px
 * margin. Classes such as `.endpoint`, `.method` and `.code` must match the rendered HTML. Below
 * 900px the menu moves above the text, and at 620px the header buttons keep just their icons. The
 * media rules must stay last to override.
 */
export const README_PAGE_STYLES = `
html { scroll-behavior: smooth; scroll-padding-top: 76px; }
body { font-size: 15px; line-height: 26px; }
a { color: var(--accent); text-underline-offset: 3px; }

body > header {
  position: sticky;
  top: 0;
  z-index: 1;
  display: flex;
  align-items: center;
  gap: 12px;
  height: 60px;
  padding: 0 24px;
  background: var(--desk);
}
.brand {
  display: grid;
  flex: none;
  place-items: center;
  width: 32px;
  height: 32px;
  border-radius: 8px;
  background: var(--accent);
  color: var(--on-accent);
  font-size: 13px;
  font-weight: 600;
}
.name { flex: 1; min-width: 0; line-height: 18px; }
.name > * { display: block; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.name small { color: var(--text-3); font-size: 12px; }
header nav { display: flex; gap: 4px; }
header nav > * {
  display: flex;
  align-items: center;
  gap: 6px;
  height: 32px;
  padding: 0 10px;
  border: 0;
  border-radius: 7px;
  background: none;
  color: var(--text-2);
  font-size: 13px;
  text-decoration: none;
  white-space: nowrap;
}
header nav > :hover, aside a:hover { background: var(--tint); color: var(--text); }
header i { font-size: 12px; font-style: normal; }

.columns {
  display: grid;
  grid-template-columns: 248px minmax(0, 1fr);
  gap: 8px;
  max-width: 1240px;
  margin: 0 auto;
  padding: 0 12px 24px;
}
aside {
  position: sticky;
  top: 60px;
  align-self: start;
  max-height: calc(100vh - 60px);
  padding: 4px 8px 24px;
  overflow: auto;
  color: var(--text-2);
  font-size: 13px;
  line-height: 20px;
}
aside input {
  width: 100%;
  height: 32px;
  padding: 0 10px;
  border: 1px solid var(--line-strong);
  border-radius: 7px;
  background: var(--paper);
}
aside h2 { margin: 16px 8px 6px; color: var(--text-3); font-size: 12px; font-weight: 500; }
aside a {
  display: block;
  padding: 4px 8px;
  border-radius: 7px;
  color: inherit;
  overflow-wrap: anywhere;
  text-decoration: none;
}
aside .level-3 { padding-left: 24px; color: var(--text-3); font-size: 12px; }
aside .active { background: var(--tint); color: var(--accent); font-weight: 500; }
.machines { margin: 16px 8px 0; padding-top: 12px; border-top: 1px solid var(--line); color: var(--text-3); font-size: 12px; }
.machines code { display: block; overflow-wrap: anywhere; }

main {
  min-width: 0;
  padding: 32px 40px 56px;
  border-radius: 14px;
  background: var(--paper);
  box-shadow: 0 0 0 1px light-dark(rgb(30 66 72 / 7%), rgb(210 236 240 / 5.5%));
}
main > * { max-width: 820px; margin: 0 auto 16px; }
main > :is(ul, ol) { padding-left: 22px; }
h1, main h2, main h3, main h4 { line-height: 1.4; }
main h1 { font-size: 26px; }
main h2 { margin-top: 48px; font-size: 20px; }
main h3 { margin-top: 24px; font-size: 15px; }
main .endpoint {
  display: flex;
  align-items: center;
  gap: 12px;
  padding: 12px 16px;
  border: 1px solid var(--line);
  border-left: 3px solid var(--accent);
  border-radius: 10px;
  font-size: 15px;
}
main .endpoint ~ h3 { color: var(--text-3); font-size: 12px; font-weight: 500; }
.endpoint code { padding: 0; background: none; font-size: 15px; overflow-wrap: anywhere; }
.method {
  flex: none;
  padding: 1px 8px;
  border-radius: 4px;
  background: var(--tint);
  color: var(--text-2);
  font: 600 12px/20px var(--mono);
}
.method.get { background: var(--success-soft); color: var(--success); }
.method.post { background: var(--accent-soft); color: var(--accent); }
.method.delete { background: var(--error-soft); color: var(--error); }
.method.ws { background: var(--warning-soft); color: var(--warning); }
code { font-size: 0.86em; }
main :not(pre) > code { padding: 2px 5px; border-radius: 4px; background: var(--tint); overflow-wrap: anywhere; }
blockquote { padding: 2px 0 2px 16px; border-left: 3px solid var(--accent); color: var(--text-2); }
hr { border: 0; border-top: 1px solid var(--line); }
.table { overflow-x: auto; font-size: 13px; line-height: 20px; }
table { width: 100%; border-collapse: collapse; }
th, td { padding: 7px 16px 7px 0; text-align: left; vertical-align: top; }
th { color: var(--text-3); font-weight: 500; white-space: nowrap; }
td { border-top: 1px solid var(--line); }
td > code:only-child { white-space: nowrap; }
.code { overflow: hidden; border-radius: 10px; background: #10191b; color: #dfe4e4; }
.code > div {
  display: flex;
  justify-content: space-between;
  padding: 6px 8px 6px 16px;
  border-bottom: 1px solid #293133;
  color: #959e9f;
  font-size: 12px;
  line-height: 20px;
}
.code button { padding: 0 8px; border: 0; border-radius: 4px; background: none; }
.code button:hover { background: rgb(200 232 236 / 12%); color: #dfe4e4; }
pre { margin: 0; padding: 12px 16px; overflow: auto; font-size: 14.5px; line-height: 20px; }
#toast {
  position: fixed;
  bottom: 24px;
  left: 50%;
  padding: 8px 16px;
  border-radius: 8px;
  background: light-dark(#22302f, #dfe6e6);
  color: light-dark(#f2f7f7, #1b2528);
  font-size: 13px;
  translate: -50%;
}

@media (max-width: 900px) {
  .columns { grid-template-columns: minmax(0, 1fr); }
  aside { position: static; max-height: none; }
  #toc { columns: 2; }
  .machines { display: none; }
  main { padding: 24px 20px 40px; }
}
@media (max-width: 620px) {
  header nav span { display: none; }
  #toc { columns: 1; }
}
@media (prefers-reduced-motion: reduce) {
  html { scroll-behavior: auto; }
}
`
