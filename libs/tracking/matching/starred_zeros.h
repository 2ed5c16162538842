#pragma once

#include <utility>
#include <vector>

namespace vexa {

/// Munkres's algorithm on a table of costs. It subtracts from and adds to whole rows and columns, which never
/// changes which pairs are the best, until it can star as many zeros as there are rows or columns, each alone
/// in its row and column. Those are the pairs with the lowest sum.
///
/// The order in which each step goes through the table decides between equally good pairs.
class StarredZeros {
public:
    enum class Order { ByRows, ByColumns };

    /// The costs stand row after row, and are finite.
    StarredZeros(int rows, int columns, std::vector<double> costs);

    /// Makes a zero in each row or column.
    void reduce(Order order);
    /// Stars the first zero of each row or column that has no star beside it.
    void starFirst(Order order);
    /// Finds the stars that are missing. Each search by rows begins at the first row; one by columns goes on
    /// behind the column of the last zero, round and round.
    void complete(Order order);

    /// The column of each row's star, or -1.
    [[nodiscard]] const std::vector<int>& columnOfRow() const { return rows_.star; }

private:
    /// All rows or all columns.
    struct Lines {
        int count;
        int stride;                 ///< From one line to the next in the costs.
        std::vector<int> star;      ///< The crossing line that holds its star, or -1.
        std::vector<char> covered;  ///< Not searched for zeros at the moment.
    };
    struct Cell {
        int row, column;
    };

    [[nodiscard]] static Lines lines(int count, int stride) {
        return {count, stride, std::vector<int>(count, -1), std::vector<char>(count)};
    }
    /// The lines that the order goes through, and those that cross them.
    [[nodiscard]] std::pair<Lines&, Lines&> view(Order order) {
        return order == Order::ByRows ? std::pair<Lines&, Lines&>(rows_, columns_)
                                      : std::pair<Lines&, Lines&>(columns_, rows_);
    }
    [[nodiscard]] double& at(Cell cell) { return costs_[cell.row * rows_.stride + cell.column]; }
    void addStar(Order order);
    [[nodiscard]] Cell firstZeroOrLeast(Order order, int firstLine);
    void lowerUncovered(double by);
    void starPrimes(int row);

    Lines rows_, columns_;
    std::vector<double> costs_;
    std::vector<int> primeOfRow_;  ///< The column of a zero that can become the row's star.
};

}  // namespace vexa
