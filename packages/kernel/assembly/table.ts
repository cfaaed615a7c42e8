/** A row of a table of numbers, read as a record that names its columns. */
export function rowOf<T>(table: StaticArray<f64>, index: i32): T {
  return changetype<T>(changetype<usize>(table) + <usize>index * offsetof<T>());
}

export function rowCount<T>(table: StaticArray<f64>): i32 {
  return (table.length * <i32>sizeof<f64>()) / <i32>offsetof<T>();
}
