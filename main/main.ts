console.log("[main] Quavrelle");
