import type { Session } from "./cdp.ts";
import { publicUrl } from "./origin.ts";

/** Shows an address in a page that the shell drives by itself; resolves when it has loaded. */
export const navigate = async (page: Session, url: string): Promise<void> => {
  const { errorText } = await page.send("Page.navigate", { url });
  if (errorText) throw new Error(`${publicUrl(url)} could not be loaded: ${errorText}`);
  await evaluate(
    page,
    "document.readyState === 'complete' || new Promise((done) => addEventListener('load', () => done(true)))",
  );
};

/** What an expression, or the promise that it gives, comes to in the page. Rejects with the message of what it throws. */
export const evaluate = async (page: Session, expression: string) => {
  const { result, exceptionDetails } = await page.send("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  if (!exceptionDetails) return result.value;
  const { value, description = exceptionDetails.text } = exceptionDetails.exception ?? {};
  throw new Error(
    typeof value === "string" ? value : description.split("\n    at ")[0]!.replace(/^\w*Error: /, ""),
  );
};
