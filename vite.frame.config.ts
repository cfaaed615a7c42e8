import { fileURLToPath } from "node:url";
import { defineConfig, type Plugin } from "vite";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** Puts script and styles into the page: the document begins to load once they are there. */
const inOnePage: Plugin = {
  name: "in-one-page",
  enforce: "post",
  generateBundle: (_, files) => {
    const page = files["index.html"];
    if (page?.type !== "asset") return;
    let html = String(page.source);
    for (const [name, file] of Object.entries(files)) {
      const put = (tag: RegExp, text: string) => {
        html = html.replace(tag, () => text);
        delete files[name];
      };
      if (file.type === "chunk")
        put(
          /<script type="module"[^>]* src=.*?<\/script>/,
          `<script type="module">${file.code.replaceAll("</script", "<\\/script")}</script>`,
        );
      else if (name.endsWith(".css")) put(/<link rel="stylesheet".*?>/, `<style>${file.source}</style>`);
    }
    page.source = html;
  },
};

/** The frame around every document: menu bar and the shell's own dialogs. */
export default defineConfig({
  root: here("shell/frame"),
  base: "/__shell/frame/",
  plugins: [inOnePage],
  build: {
    outDir: here("dist/frame"),
    emptyOutDir: true,
    assetsDir: "",
    assetsInlineLimit: 0,
    target: "chrome140",
    modulePreload: { polyfill: false },
  },
});
