export { keepTies } from "./keep-ties.ts";
export { setTie, toggleTie } from "./toggle-tie.ts";
