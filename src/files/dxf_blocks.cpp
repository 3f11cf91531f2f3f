#include "files/dxf_blocks.h"

#include <algorithm>
#include <unordered_map>

namespace qorin {

namespace {

class Linker {
public:
    explicit Linker(DXFDrawing& drawing) : drawing_(drawing)
    {
        for (DXFBlock& block : drawing.blocks)
            if (!block.isDrawing)
                blocks_.try_emplace(block.name, &block);
    }

    std::vector<DXFBlock*> link()
    {
        // From the end on, where the drawing is: when blocks show each other in a circle, it shows them all.
        for (auto block = drawing_.blocks.rbegin(); block != drawing_.blocks.rend(); ++block)
            if (!states_.contains(&*block))
                linkWithContents(*block);
        return std::move(linked_);
    }

private:
    void linkWithContents(DXFBlock& top)
    {
        enter(top);
        while (!path_.empty()) {
            Step& step = path_.back();
            if (step.next == step.block->inserts.size())
                leave(*step.block);
            else
                follow(step.block->inserts[step.next++]);
        }
    }

    void enter(DXFBlock& block)
    {
        states_[&block] = Entered;
        path_.push_back({&block});
    }

    void follow(DXFInsert& insert)
    {
        const auto found = blocks_.find(insert.blockName);
        if (found == blocks_.end())
            return;
        const auto state = states_.find(found->second);
        if (state != states_.end() && state->second == Entered)
            return;
        insert.block = found->second;
        if (state == states_.end())
            enter(*insert.block);
    }

    void leave(DXFBlock& block)
    {
        std::erase_if(block.inserts,
                      [](const DXFInsert& insert) { return !insert.block || insert.block->isEmpty(); });
        for (const DXFInsert& insert : block.inserts)
            insert.block->isInserted = true;
        states_[&block] = Linked;
        linked_.push_back(&block);
        path_.pop_back();
    }

    DXFDrawing& drawing_;
    std::unordered_map<std::string_view, DXFBlock*> blocks_; // the first one of each name

    enum State { Entered, Linked };
    std::unordered_map<const DXFBlock*, State> states_;

    struct Step {
        DXFBlock* block;
        std::size_t next = 0; // of the inserts
    };
    std::vector<Step> path_; // from a block to one inside it; files may nest them deeper than calls can go
    std::vector<DXFBlock*> linked_;
};

} // namespace

std::vector<DXFBlock*> linkBlocks(DXFDrawing& drawing) { return Linker(drawing).link(); }

} // namespace qorin
