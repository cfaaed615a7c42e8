// Comes before everything else. The oldest versions can't even read the other scripts, so `npm start` and `npm test` load
// it by itself.
const { node } = process.versions;
const [major, minor] = node.split(".").map(Number);
if (!(major === 20 && minor >= 19) && !(major === 22 && minor >= 12) && major < 23) {
  console.error(`Quavrelle needs Node.js 20.19 or 22.12; this is ${node}.`);
  process.exit(1);
}
