/** The colours and plain elements of the pages that the Agent API serves. Each has to stand alone. */
export const PAGE_BASE_STYLES = `
:root {
  color-scheme: light dark;
  --desk: light-dark(#e6eeed, #0c1214);
  --paper: light-dark(#fcfefe, #161c1e);
  --float: light-dark(#ffffff, #1f2628);
  --well: light-dark(#f3f8f7, #101718);
  --tint: light-dark(rgb(16 84 88 / 7%), rgb(190 226 232 / 7.5%));
  --text: light-dark(#1b2528, #dfe4e4);
  --text-2: light-dark(#465154, #b0b7b8);
  --text-3: light-dark(#5a6568, #959e9f);
  --line: light-dark(#dae1e1, #293133);
  --line-strong: light-dark(#b9c4c5, #414b4e);
  --accent: light-dark(#1b5e8c, #7bbfe8);
  --accent-soft: light-dark(#deeff8, #1a3242);
  --on-accent: light-dark(#ffffff, #081822);
  --success: light-dark(#236c43, #77cd97);
  --success-soft: light-dark(#e1f6e7, #193124);
  --warning: light-dark(#855314, #edbb6a);
  --warning-soft: light-dark(#fdefd3, #3a2b16);
  --error: light-dark(#b82927, #f58e88);
  --error-soft: light-dark(#feebea, #3d2020);
  --mono: ui-monospace, "SF Mono", "Cascadia Mono", Consolas, "DejaVu Sans Mono", "PingFang SC", "Microsoft YaHei UI", "Noto Sans CJK SC", monospace;
}
* { box-sizing: border-box; }
[hidden] { display: none !important; }
body {
  margin: 0;
  background: var(--desk);
  color: var(--text);
  font-family: -apple-system, "Segoe UI Variable Text", "Segoe UI", Inter, "PingFang SC", "Microsoft YaHei UI", "Noto Sans CJK SC", sans-serif;
  text-autospace: normal;
}
button, input, select, textarea { color: inherit; font: inherit; }
code { font-family: var(--mono); font-variant-ligatures: none; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 1px; }
`
