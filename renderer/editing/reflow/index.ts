export { reflowAfterEdit } from "./reflow.ts";
